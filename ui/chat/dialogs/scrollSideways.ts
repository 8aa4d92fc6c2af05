// Lets the wheel move a strip that scrolls sideways.
const STEP = 50

export function scrollSideways({ currentTarget, deltaY }: WheelEvent): void {
  if (currentTarget instanceof Element) currentTarget.scrollLeft += Math.sign(deltaY) * STEP
}

// Tells the lists that the user scrolls from those that scroll by themselves, as to show what has come at their end.

/** A list that has grown follows its end for so long, unless the user has just turned the wheel. */
const FOLLOWING_MS = 400

interface Scroll {
  top: number
  height: number
  grownAt: number
}

/** At the last look. */
let known = new Map<Element, Scroll>()
let scrolled = new Set<Node>()
let wishedUntil = -Infinity

export const noteScrollWish = (): number => (wishedUntil = performance.now() + FOLLOWING_MS)

function scrollOf(list: Element): Scroll {
  const { scrollTop: top, scrollHeight: height } = list
  const before = known.get(list)
  const hasGrown = before && before.height !== height
  return { top, height, grownAt: hasGrown ? performance.now() : (before?.grownAt ?? -Infinity) }
}

function isFollowing({ grownAt }: Scroll): boolean {
  const now = performance.now()
  return now < grownAt + FOLLOWING_MS && now >= wishedUntil
}

/** Answers whether it is the user who scrolls it. */
export function noteScrolled(list: Node): boolean {
  if (known.has(list as Element) && isFollowing(scrollOf(list as Element))) return false
  scrolled.add(list)
  return true
}

/** Which ones the user has scrolled since the last look. A press may come before the event that tells of it. */
export function takeScrolled(lists: Iterable<Element>): Node[] {
  const now = new Map([...lists].map((list) => [list, scrollOf(list)]))
  for (const [list, scroll] of now) {
    const before = known.get(list)
    if (before && before.top !== scroll.top && !isFollowing(scroll)) scrolled.add(list)
  }
  const taken = [...scrolled]
  known = now
  scrolled = new Set()
  return taken
}

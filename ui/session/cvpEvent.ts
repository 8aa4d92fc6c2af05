// An event frame of the client proxy that somebody keeps for later.

export class CvpEvent {
  readonly event!: string;
  readonly [field: string]: unknown

  constructor(frame: Record<string, unknown>) {
    if (frame.type !== 'event' || typeof frame.event !== 'string' || !frame.event)
      throw new Error('The passed parameter is not a valid Cvproxy event')
    Object.assign(this, frame)
  }

  getName(): string {
    return this.event
  }
}

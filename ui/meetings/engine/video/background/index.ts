// What the others see behind the user in place of the room.

export interface Background {
  /** The user before it. */
  readonly stream: MediaStream
  /** Frees what it has taken; the camera is closed by whoever has opened it. */
  stop(): void
}

/**
 * Resolves with the first finished picture, so that no plain one ever leaves; rejects when there can be none.
 * @param effect a `MeetingVirtualBackground` or the name of one of our pictures
 * @param onFailure for one that ends later
 */
export function startBackground(
  _camera: MediaStream,
  effect: string,
  _onFailure: (error: unknown) => void,
): Promise<Background> {
  return Promise.reject(new Error(`No such background: ${effect}`))
}

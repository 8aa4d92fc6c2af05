// Many pictures at once are a load that nobody sees the use of: 20 a second look the same.

/** A track that refuses stays as it is. */
export function applySafeFrameRate(track: MediaStreamTrack, maxRate = 20): Promise<void> {
  return track.applyConstraints({ frameRate: { max: maxRate } }).catch(() => {})
}

// Limits how many pictures a second a track has: more than 20 look the same, and only cost time.

/** A track that refuses the limit stays as it is. */
export function applySafeFrameRate(track: MediaStreamTrack, maxRate = 20): Promise<void> {
  return track.applyConstraints({ frameRate: { max: maxRate } }).catch(() => {})
}

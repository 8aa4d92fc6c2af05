// The clock of a player or a recorder.

/** 65 is "1:05", 3725 is "62:05". */
export function formatTime(seconds: number): string {
  const whole = Math.floor(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

// The audio elements that the main window keeps for calls.

/** The other side of a call, the ringtone, and the ring-back of an outgoing call. */
type AudioElementId = 'remoteAudio' | 'ringtone' | 'dialtone'

/** Null while nobody is signed in. */
export const audioElement = (id: AudioElementId): HTMLAudioElement | null =>
  document.querySelector<HTMLAudioElement>(`audio#${id}`)

// The notes on an update, from what the update server sent to markup that is safe to show.
import purifier from 'dompurify'

/** Empty for what isn't Base64. */
export function decodeReleaseNotes(base64: string): string {
  let characters = ''
  try {
    characters = atob(base64)
    const bytes = Uint8Array.from(characters, (character) => character.charCodeAt(0))
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    // Notes that aren't UTF-8 have one byte for each character.
    return characters
  }
}

export function releaseNotesOf(base64: string): DocumentFragment {
  const notes =
    purifier.sanitize(decodeReleaseNotes(base64), {
      USE_PROFILES: { html: true },
      FORBID_TAGS: ['style', 'form', 'input', 'button'],
      FORBID_ATTR: ['style'],
      RETURN_DOM_FRAGMENT: true,
    }) ?? new DocumentFragment()
  for (const link of notes.querySelectorAll('a'))
    Object.assign(link, { target: '_blank', rel: 'noopener noreferrer' })
  return notes
}

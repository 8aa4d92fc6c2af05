// Takes the tags out of what customers write: some channels send their texts with markup. What only looks like a tag stays.

/** Matches a tag. Its attributes need values, since without one it may be a word: "a<b and c>d" holds no tag. */
const TAG = /<\/?([a-z][a-z\d]*)(?:\s+[a-z][-:\w]*=(?:"[^"<>]*"|'[^'<>]*'|[^\s"'<>]+))*\s*\/?>/gi

const isElement = (name: string) => !(document.createElement(name) instanceof HTMLUnknownElement)

/** A text that has nothing but tags stays as it is. */
export function stripTags(text: string): string {
  const stripped = text.replaceAll(TAG, (tag, name: string) => (isElement(name) ? '' : tag))
  return stripped.trim() ? stripped : text
}

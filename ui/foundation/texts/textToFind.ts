// What to look for when somebody searches for a text. A number is stored without blanks, and with "00" or "+".

export function textToFind(text: string): string {
  const bare = text.replaceAll(/\s/g, '')
  return /^\+?\d+$/.test(bare) ? bare.replace('+', '') : text
}

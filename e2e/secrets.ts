// Looks for secrets in the files that a program has written, and may still be writing.
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** The files of a home folder that hold one of the secrets: as text, as Chromium stores text, or in Base64. */
export function filesWith(secrets: readonly string[], home: string): string[] {
  const forms = secrets
    .flatMap((secret) => [Buffer.from(secret), Buffer.from(secret, 'utf16le')])
    .flatMap((bytes) => [bytes, bytes.toString('base64')])
  // "**" alone leaves out hidden folders, and the profile is in one.
  return globSync(['**', '.config/**'], { cwd: home, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((file) => join(file.parentPath, file.name))
    .filter((path) => {
      const content = readIfThere(path)
      return forms.some((form) => content.includes(form))
    })
}

function readIfThere(path: string): Buffer {
  try {
    return readFileSync(path)
  } catch {
    return Buffer.alloc(0)
  }
}

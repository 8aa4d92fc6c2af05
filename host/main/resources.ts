// The pictures of the build's brand, which lie beside the program.
import { join } from 'node:path'
import { build } from '#host/utils/build.ts'

export const brandPicture = (path: string): string =>
  join(import.meta.dirname, 'resources', build.brand, path)

export const appIcon = brandPicture('app/app.png')

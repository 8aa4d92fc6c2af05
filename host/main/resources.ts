// The pictures and files that lie beside the program.
import { nativeImage } from 'electron'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { build } from '#host/brand/build.ts'

export const resource = (...path: string[]): string => join(import.meta.dirname, 'resources', ...path)

/** A picture of the build's brand, or the product's own where the brand has none. */
export function brandPicture(path: string): string {
  const own = resource(build.brand, path)
  return existsSync(own) ? own : resource('varnok', path)
}

/** A picture for menus. All brands share these; the build copies them from the pages' public files. */
export const menuPicture = (name: string): string => resource('presence_tray_icons', name)

export const appIcon = brandPicture('app/app.png')

let iconAsData: string | undefined

/** The program's icon for pages, which can't read files. */
export const appIconDataUrl = (): string => (iconAsData ??= nativeImage.createFromPath(appIcon).toDataURL())

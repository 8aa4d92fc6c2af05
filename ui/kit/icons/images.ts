// The page's pictures by their paths in the sources, as the build knows them.

const images = import.meta.glob<string>('../../assets/img/**/*.{svg,png,gif,webp}', {
  eager: true,
  import: 'default',
  // As files of their own: a picture that is never shown costs nothing.
  query: '?url&no-inline',
})

export const ImageAssetType = { SVG: 'svg', GIF: 'gif' } as const
export type ImageAssetType = (typeof ImageAssetType)[keyof typeof ImageAssetType]

/** The address of a picture, given its path as from this folder ("../../assets/img/…"); null when there is none. */
export function getIconFromPath(path: string): string | null {
  return images[path] ?? null
}

export function getReactionAsset(name: string, type: ImageAssetType = ImageAssetType.SVG): string | null {
  return getIconFromPath(`../../assets/img/common/reactions/${name}.${type}`)
}

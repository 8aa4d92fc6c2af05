// Puts text on the clipboard where the page may.

/** Firefox and Safari know no such permission, and fail when asked for it. Chromium calls itself Safari too. */
const hasPermission = () => !/Firefox|^(?!.*Chrom).*Safari/.test(navigator.userAgent)

export const ClipboardManager = {
  async queryPermission(): Promise<void> {
    if (!hasPermission()) return
    const { state } = await navigator.permissions.query({ name: 'clipboard-write' as PermissionName })
    if (state === 'denied') throw new Error('The page may not write to the clipboard')
  },

  async update(text: string): Promise<void> {
    await ClipboardManager.queryPermission()
    await navigator.clipboard.writeText(text)
  },
}

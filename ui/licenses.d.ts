// The table that build/plugins/licenseData.ts makes, sorted by name.
declare module 'virtual:licenses' {
  const licenses: { name: string; licenseType: string; link: string; installedVersion: string }[]
  export default licenses
}

// What the PBX tells about itself when a user signs in.

export class CorvaneInfo {
  readonly version: string
  readonly api_version: string
  /** The build of the client proxy. */
  readonly cvproxy_commit: string
  /** Empty on a PBX without tenants. */
  readonly tenant_code: string
  readonly license: string

  constructor(
    version: string,
    api_version: string,
    cvproxy_commit: string,
    tenant_code: string | undefined,
    license: string,
  ) {
    this.version = version
    this.api_version = api_version
    this.cvproxy_commit = cvproxy_commit
    this.tenant_code = tenant_code ?? ''
    this.license = license
  }

  get multi_tenant(): boolean {
    return this.tenant_code !== ''
  }
}

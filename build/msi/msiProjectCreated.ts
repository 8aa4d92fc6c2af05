// Adds to the packager's project for Windows Installer what a company needs to set every installation up centrally.
// docs/administrators.md describes it for those who do.
import { copyFile, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { SUPPORTED_PROTOCOLS } from '#host/main/links/deepLinks.ts'

const SCRIPT = 'encodePassword.jscript'
const GROUPS = ['EnterpriseRegistryConfig', 'ProtocolHandlersHKLM', 'AppCapabilitiesHKLM'] as const

/**
 * The installer's properties with their usual values. "0" stands for an empty one: the installer drops an empty
 * property, and a component whose key is empty.
 */
const properties = {
  ENABLED_PHONE_MODES: 'softphone, deskphone',
  DEFAULT_PHONE_MODE: 'deskphone',
  EDITION: '99',
  SSO_LOGIN: '0',
  SERVER: '0',
  EMAIL: '0',
  PASSWORD: '0',
  PASSWORD_ENC: '0',
}

/** A value of the registry, escaped for XML. `name` is empty for a key's default value. */
type Value = [key: string, name: string, data: string]

/** The first value tells the installer whether the component is there. */
const component = (id: string, values: Value[]) => [
  `<Component Id="${id}" Guid="*">`,
  ...values.map(
    ([key, name, data], at) =>
      `  <RegistryValue Root="HKLM" Key="${key}"${name && ` Name="${name}"`} Type="string" Value="${data}"${at === 0 ? ' KeyPath="yes"' : ''}/>`,
  ),
  '</Component>',
]

const configuration = (key: string) =>
  component('EnterpriseConfig', [
    [key, 'server', '[SERVER]'],
    [key, 'email', '[EMAIL]'],
    [key, 'password', '[PASSWORD_ENC]'],
    [key, 'sso_login', '[SSO_LOGIN]'],
    [key, 'edition', '[EDITION]'],
    [key, 'enabled_phone_modes', '[ENABLED_PHONE_MODES]'],
    [key, 'default_phone_mode', '[DEFAULT_PHONE_MODE]'],
  ])

function protocolHandler(scheme: string): string[] {
  const key = `SOFTWARE\\Classes\\${scheme}`
  return component(`Protocol_${scheme}`, [
    [key, '', `URL:${scheme} Protocol`],
    [key, 'URL Protocol', ''],
    [`${key}\\DefaultIcon`, '', '[#mainExecutable],0'],
    [`${key}\\shell\\open\\command`, '', '&quot;[#mainExecutable]&quot; &quot;%1&quot;'],
  ])
}

const capabilities = (key: string, product: string) =>
  component('AppCapabilities', [
    [key, 'ApplicationName', product],
    [key, 'ApplicationDescription', `${product} - Unified Communications`],
    ...SUPPORTED_PROTOCOLS.map((scheme): Value => [`${key}\\URLAssociations`, scheme, scheme]),
    ['SOFTWARE\\RegisteredApplications', product, key],
  ])

function provisioning(manufacturer: string, product: string): string {
  const base = ['SOFTWARE', manufacturer, product].filter(Boolean).join('\\')
  const components = {
    EnterpriseRegistryConfig: configuration(`${base}\\config`),
    ProtocolHandlersHKLM: SUPPORTED_PROTOCOLS.flatMap(protocolHandler),
    AppCapabilitiesHKLM: capabilities(`${base}\\Capabilities`, product),
  }
  return [
    ...Object.entries(properties).map(
      ([id, value]) =>
        `<Property Id="${id}" Value="${value}" Secure="yes"${id.startsWith('PASSWORD') ? ' Hidden="yes"' : ''}/>`,
    ),
    ...GROUPS.flatMap((id) => [
      `<ComponentGroup Id="${id}" Directory="APPLICATIONFOLDER">`,
      ...components[id].map((line) => `  ${line}`),
      '</ComponentGroup>',
    ]),
    `<Binary Id="EncodePasswordScript" SourceFile="${SCRIPT}"/>`,
    '<CustomAction Id="EncodePasswordCA" BinaryKey="EncodePasswordScript" JScriptCall="encodePassword" Execute="immediate" Return="check"/>',
    '<InstallExecuteSequence>',
    '  <Custom Action="EncodePasswordCA" Before="WriteRegistryValues">PASSWORD AND PASSWORD &lt;&gt; "0"</Custom>',
    '</InstallExecuteSequence>',
  ].join('\n    ')
}

export async function msiProjectCreated(projectPath: string): Promise<void> {
  let project = await readFile(projectPath, 'utf8')
  const productTag = /<Product\s[^>]*>/.exec(project)?.[0] ?? ''
  const attribute = (name: string) => new RegExp(`\\s${name}="([^"]*)"`).exec(productTag)?.[1]
  const [manufacturer, product] = [attribute('Manufacturer') ?? '', attribute('Name') ?? 'Varnok Zave']

  const [productEnd, ownComponents] = ['</Product>', /<ComponentGroupRef Id="ProductComponents"\s*\/>/]
  if (!project.includes(productEnd) || !ownComponents.test(project))
    throw new Error(
      `[msi-hook] Failed to inject GPO provisioning into project ${projectPath}: the structure of the installer's template may have changed.`,
    )
  // Functions, since a "$" in a name would mean something to `replace`.
  project = project
    .replace(productEnd, (end) => `  ${provisioning(manufacturer, product)}\n  ${end}`)
    .replace(ownComponents, (own) =>
      [own, ...GROUPS.map((id) => `<ComponentGroupRef Id="${id}"/>`)].join('\n      '),
    )
  if (manufacturer && !project.includes('Id="COMPANYDIR"'))
    project = project.replace(
      /<Directory Id="APPLICATIONFOLDER"[^>]*\/>/,
      (folder) => `<Directory Id="COMPANYDIR" Name="${manufacturer}">${folder}</Directory>`,
    )

  // The compiler runs in the project's folder.
  await copyFile(join(import.meta.dirname, SCRIPT), join(dirname(projectPath), SCRIPT))
  await writeFile(projectPath, project)
}

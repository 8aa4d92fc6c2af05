// Reads what an administrator set for all installations of a company: values that the installer left in the registry.
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { log } from '#host/services/log/log.ts'
import type { MsiEnterpriseConfig } from '#host/types/app.ts'

/** Value names of the registry with their texts. */
type Values = Map<string, string>

/** What the installer writes for a property that the administrator left out. */
const EMPTY_MSI_VALUE = '0'

export function readMsiConfig(manufacturer: string, appName: string): MsiEnterpriseConfig {
  if (process.platform !== 'win32') return {}
  const path = buildRegistryPath(manufacturer, appName)
  if (path === undefined) {
    log.info('[msiConfig] No registry path could be built', { manufacturer, appName })
    return {}
  }
  const output = queryRegistryKey(path)
  if (output === undefined) {
    log.info('[msiConfig] No provisioning config in registry (non-MSI install or unprovisioned)', { path })
    return {}
  }
  const config = toConfig(parseRegQueryOutput(output))
  const { password, ...shown } = config
  log.info('[msiConfig] Provisioning config found', { path, ...shown, hasPassword: password !== undefined })
  return config
}

function buildRegistryPath(manufacturer: string, appName: string): string | undefined {
  const [company, app] = [manufacturer, appName].map(sanitizePathSegment)
  return app ? ['HKLM\\SOFTWARE', company, app, 'config'].filter(Boolean).join('\\') : undefined
}

const sanitizePathSegment = (segment: string) => segment.replace(/[/\\\u0000-\u001f]/g, '').trim()

/** What the system's tool prints for a key; nothing when the key doesn't exist. */
function queryRegistryKey(path: string): string | undefined {
  try {
    // The tool is named by its full path, so that no other program of that name can take its place.
    const tool = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'reg.exe')
    return execFileSync(tool, ['query', path], { encoding: 'utf8', timeout: 5000, windowsHide: true })
  } catch (error) {
    log.debug('[msiConfig] HKLM config not found or unreadable:', error)
    return undefined
  }
}

/** A line of a value is indented: its name, its type and its data, with at least two blanks between them. */
function parseRegQueryOutput(raw: string): Values {
  const values: Values = new Map()
  for (const line of raw.split(/\r?\n/)) {
    const [, name, type, data = ''] = /^\s+(.+?)\s{2,}(REG_[A-Z_]+)(?:\s{2,}(.*))?$/.exec(line) ?? []
    if (name !== undefined) values.set(name, type === 'REG_DWORD' ? String(Number(data)) : data)
  }
  return values
}

function toConfig(values: Values): MsiEnterpriseConfig {
  // Older installers wrote the capitalised names.
  const first = (...names: string[]) => values.get(names.find((name) => values.has(name)) ?? '')
  const password = readString(first('password', 'Password'))
  const config: MsiEnterpriseConfig = {
    server: readString(first('server', 'Server')),
    email: readString(first('email', 'Email')),
    password: password && decodeLegacyPassword(password),
    ssoLogin: readFlag(first('sso_login', 'SsoLogin')),
    edition: readNumber(first('edition', 'Edition')),
    enabledPhoneModes: readString(first('enabled_phone_modes', 'EnabledPhoneModes')),
    defaultPhoneMode: readString(first('default_phone_mode', 'DefaultPhoneMode')),
  }
  return Object.fromEntries(Object.entries(config).filter(([, value]) => value !== undefined))
}

function readString(text = ''): string | undefined {
  const trimmed = text.trim()
  return trimmed === '' || trimmed === EMPTY_MSI_VALUE ? undefined : trimmed
}

const readFlag = (text = '') => (text === '' ? undefined : /^(1|true)$/i.test(text))

const readNumber = (text = '') => (text === '' || !Number.isFinite(Number(text)) ? undefined : Number(text))

/** The installer writes rot13 of the password's Base64; an administrator may have written the password itself. */
export function decodeLegacyPassword(stored: string): string {
  const password = Buffer.from(rot13(stored), 'base64').toString()
  const isText = password !== '' && !password.includes('\uFFFD')
  return isText && rot13(Buffer.from(password).toString('base64')) === stored ? password : stored
}

const rot13 = (text: string) =>
  text.replace(/[a-z]/gi, (letter) => {
    const start = letter < 'a' ? 65 : 97
    return String.fromCharCode(((letter.charCodeAt(0) - start + 13) % 26) + start)
  })

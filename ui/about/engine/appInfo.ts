// The browser and the operating system, as a page can tell them. The parser is large: load this file when it is needed.
import Bowser from 'bowser'

interface ClientHints {
  platform?: string
  platformVersion?: string
  architecture?: string
  bitness?: string
}

/** Only Chromium has the hints. */
interface HintedNavigator extends Navigator {
  userAgentData?: { getHighEntropyValues(hints: string[]): Promise<ClientHints> }
}

const architectures: Record<string, string> = { x86_64: 'amd64', x86_32: 'ia32', arm_64: 'arm64' }
/** The first version of Windows 11 as the hints count, which is a way of their own. */
const FIRST_OF_WINDOWS_11 = 13

const words = (...parts: string[]) => parts.filter(Boolean).join(' ')

export class AppInfo {
  readonly userAgent: string
  readonly browserName: string
  readonly browserVersion: string
  readonly #osName: string
  readonly #osVersion: string

  constructor(userAgent = navigator.userAgent) {
    const { browser, os } = Bowser.parse(userAgent || ' ')
    this.userAgent = userAgent
    this.browserName = browser.name ?? ''
    this.browserVersion = browser.version ?? ''
    this.#osName = os.name ?? ''
    // Windows goes by its usual name: "10", not "NT 10.0".
    this.#osVersion = (os.name === 'Windows' ? os.versionName : os.version) ?? ''
  }

  get os(): string {
    return words(this.#osName, this.#osVersion)
  }

  /** The user agent's text is frozen at old versions; the hints are not. */
  async getDetailedOsInfo(): Promise<{ name: string; version: string; arch: string }> {
    const { platform, platformVersion, architecture = '', bitness = '' } = await askForHints()
    const name = platform || this.#osName
    const hinted = name === 'Windows' ? windowsVersion(platformVersion) : platformVersion
    return {
      name,
      version: hinted || this.#osVersion,
      arch: architectures[`${architecture}_${bitness}`] ?? architecture,
    }
  }

  async getOSWithCH(): Promise<string> {
    const { name, version, arch } = await this.getDetailedOsInfo()
    return words(name, version, arch && `(${arch})`)
  }
}

const windowsVersion = (hinted = '') => (parseInt(hinted, 10) >= FIRST_OF_WINDOWS_11 ? '11' : '')

async function askForHints(): Promise<ClientHints> {
  const { userAgentData }: HintedNavigator = navigator
  const asked = userAgentData?.getHighEntropyValues(['platformVersion', 'architecture', 'bitness'])
  return (await asked?.catch(() => undefined)) ?? {}
}

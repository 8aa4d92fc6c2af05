// Keeps the browser from speaking in the program's windows. Most of its prompts have no switch, only a preference.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

const quiet = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  'profile.password_manager_leak_detection': false,
  'autofill.profile_enabled': false,
  'autofill.credit_card_enabled': false,
  'translate.enabled': false,
  'download_bubble.partial_view_enabled': false,
  // The browser would ask before a second download that no click began.
  'profile.default_content_setting_values.automatic_downloads': 1,
  // After a kill the browser would offer to restore the pages.
  'profile.exit_type': 'Normal',
}

type Tree = Record<string, unknown>

/** Writes the preferences. The browser reads them once, as it starts. */
export function silencePrompts(userData: string): void {
  const file = join(userData, 'Default/Preferences')
  const preferences = read(file)
  for (const [path, value] of Object.entries(quiet)) {
    const names = path.split('.')
    const last = names.pop() ?? ''
    names.reduce((tree, name) => (tree[name] ??= {}) as Tree, preferences)[last] = value
  }
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify(preferences))
}

function read(file: string): Tree {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Tree
  } catch {
    return {}
  }
}

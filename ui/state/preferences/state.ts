// The state of the preferences module: what the table has, section by section, and what some sections have beyond it.
import type { SelectedTheme } from '#ui/foundation/look/themeSettings.ts'
import { ownPhoneState, type OwnPhoneState } from '#ui/state/preferences/phone.ts'
import { defaults, type Section, type Values } from '#ui/state/preferences/table.ts'

/** The preferences are read-only here, since who wrote to them would forget to save. */
type Kept = { [S in Section]: Readonly<Values[S]> }

export interface PreferencesState extends Kept {
  phone: Kept['phone'] & OwnPhoneState
  audio: Kept['audio'] & { headsetConnectionStatus: string }
  /** The look in use; empty until the first choice is applied. */
  selectedTheme: SelectedTheme | ''
  /** The user follows the operating system's look. */
  systemSettingsTheme: boolean
}

export function preferencesState(): PreferencesState {
  const { phone, audio, ...others } = defaults()
  return {
    ...others,
    phone: { ...phone, ...ownPhoneState() },
    audio: { ...audio, headsetConnectionStatus: '' },
    selectedTheme: '',
    systemSettingsTheme: false,
  }
}

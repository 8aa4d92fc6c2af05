// The icons by the names that components use. A new icon is one line here.
import { CircleAlert, Eye, EyeOff, Languages, LogOut, SunMoon } from '@lucide/vue'

export const icons = {
  alert: CircleAlert,
  hide: EyeOff,
  language: Languages,
  'log-out': LogOut,
  show: Eye,
  theme: SunMoon,
}

export type IconName = keyof typeof icons

// The icons by the names that components use. A new icon is one line here.
import {
  ArrowRightLeft,
  Camera,
  Check,
  ChevronDown,
  ChevronRight,
  CircleAlert,
  Eye,
  EyeOff,
  Info,
  Languages,
  LogOut,
  Search,
  SunMoon,
  Trash2,
  TriangleAlert,
  X,
} from '@lucide/vue'

export const icons = {
  alert: CircleAlert,
  camera: Camera,
  check: Check,
  'chevron-down': ChevronDown,
  'chevron-right': ChevronRight,
  close: X,
  delete: Trash2,
  hide: EyeOff,
  info: Info,
  language: Languages,
  'log-out': LogOut,
  search: Search,
  show: Eye,
  theme: SunMoon,
  transfer: ArrowRightLeft,
  warning: TriangleAlert,
}

export type IconName = keyof typeof icons

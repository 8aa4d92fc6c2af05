// The page's one confirmation dialog: any code can ask a question here and wait for the answer.
import { shallowReactive, toRefs } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import { SettingsStorageService, type RememberedDialog } from '#ui/foundation/settingsStorageService.ts'
import type { Description } from '#ui/kit/dialogs/paragraphs.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { pageFacts } from '#ui/kit/pageFacts.ts'

export interface ConfirmOptions {
  title: string
  /** The name of whom or what it is about: the page behind may show something else by now. */
  about?: string
  description: Description
  confirmLabel?: string
  cancelLabel?: string
  confirmVariant?: 'primary' | 'danger' | 'success' | 'warning'
  size?: 'sm' | 'md' | 'lg' | 'auto'
  /** In pixels. */
  confirmWidth?: number
  /** Lets users choose not to be asked again; the choice is kept for each user under this key. */
  rememberKey?: RememberedDialog
  cancelButton?: boolean
  /** False for a question that comes by itself: what the user is typing must not answer it. */
  autoFocus?: boolean
  /**
   * Why the question has become pointless since it was asked; empty while it hasn't. With a reason the dialog closes and says
   * so.
   */
  lapsed?: () => string
}

const defaults = () => ({
  isOpen: false,
  title: '',
  about: '',
  description: '' as Description,
  confirmLabel: t('common.confirm'),
  cancelLabel: t('common.cancel'),
  confirmVariant: 'primary' as NonNullable<ConfirmOptions['confirmVariant']>,
  size: 'sm' as NonNullable<ConfirmOptions['size']>,
  confirmWidth: undefined as number | undefined,
  rememberKey: undefined as RememberedDialog | undefined,
  cancelButton: true,
  autoFocus: true,
  lapsed: undefined as ConfirmOptions['lapsed'],
})

/** Shallow: the description may be a component. */
const state = shallowReactive(defaults())
let answer: ((isConfirmed: boolean) => void) | undefined

/**
 * True when the user confirms. While another question is open the answer is false, and nobody sees this one. The signal takes
 * back a question that has lost its sense, which answers no.
 */
function confirm(options: ConfirmOptions, signal?: AbortSignal): Promise<boolean> {
  if (state.isOpen || signal?.aborted) return Promise.resolve(false)
  const user = pageFacts.userId()
  if (options.rememberKey && user && !SettingsStorageService.dialogShown(user, options.rememberKey).get())
    return Promise.resolve(true)
  const given = Object.entries(options).filter(([, value]) => value !== undefined)
  Object.assign(state, defaults(), Object.fromEntries(given), { isOpen: true })
  return new Promise((resolve) => {
    answer = resolve
    signal?.addEventListener('abort', () => answer === resolve && finish(false), { once: true })
  })
}

function finish(isConfirmed: boolean): void {
  const resolve = answer
  answer = undefined
  Object.assign(state, defaults())
  resolve?.(isConfirmed)
}

function handleConfirm(rememberChecked: boolean): void {
  // The user may press before the page shows that the question has become pointless.
  const lapse = state.lapsed?.()
  if (lapse) {
    toast.error(lapse)
    finish(false)
    return
  }
  const user = pageFacts.userId()
  if (rememberChecked && state.rememberKey && user)
    SettingsStorageService.dialogShown(user, state.rememberKey).set(false)
  finish(true)
}

const handleCancel = () => finish(false)

/** Closes the dialog; whoever waits for an answer gets false. */
const reset = handleCancel

export function useConfirmDialog() {
  return { ...toRefs(state), confirm, handleConfirm, handleCancel, reset }
}

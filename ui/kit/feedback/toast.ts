// Short notices at the edge of the window. What shows them is loaded with the first one.
import { markRaw, nextTick, ref, type Component } from 'vue'
import type { toast as Sonner } from 'vue-sonner'

export type ToastKind = 'success' | 'error' | 'info' | 'warning'

export interface ToastOptions {
  /** For a state, which may be told again and again: a toast of the same id is replaced. */
  id?: string
  /** How long it shows in milliseconds; Infinity until it is dismissed. */
  timeout?: number
  position?: 'top-right' | 'top-center'
  /** The name of whom or what it tells about, where that may be one of many. */
  about?: string
}

/** Whether the page has had anything to show yet. */
export const isToastWanted = ref(false)

interface Library {
  sonner: typeof Sonner
  /** Loaded before the first toast shows, since each toast is placed by the height that it has when it comes. */
  ToastMessage: Component
}

const library = Promise.withResolvers<Library>()

let turn = library.promise

/**
 * Lets toasts come one after the other. Of two in the same frame, the library forgets how high one is, and the other covers it.
 */
function inTurn(act: (shown: Library) => void): void {
  void turn.then(act)
  turn = turn.then(async (shown) => {
    await nextTick()
    await nextTick()
    return shown
  })
}

/** To be called by the component that shows the toasts, once it is there. */
export const startToasts = library.resolve

/** In a narrower window a toast in the middle would cover those at the right, so it joins them. */
const ROOM_FOR_TWO_STACKS = 1128

let lastId = 0

/** @param component what the toast shows; a message with the given text when it is left out */
function show(
  component: Component | undefined,
  props: Record<string, unknown>,
  options: ToastOptions = {},
): string {
  const { id = `toast-${++lastId}`, timeout = 3000 } = options
  const position = options.position && innerWidth >= ROOM_FOR_TWO_STACKS ? options.position : undefined
  isToastWanted.value = true
  inTurn(({ sonner, ToastMessage }) => {
    const shown = typeof props.text === 'string' ? findShown(sonner, props) : undefined
    if (shown && options.id) return
    const componentProps = shown ? { ...props, repeats: shown.repeats + 1 } : props
    const leave = () => void leaving.add(componentProps)
    sonner.custom(markRaw(component ?? ToastMessage), {
      id: shown?.id ?? id,
      duration: timeout,
      position,
      componentProps,
      onAutoClose: leave,
      onDismiss: leave,
    })
  })
  return id
}

/** The properties of toasts that are fading away. They can't be renewed, since nobody would see it. */
const leaving = new WeakSet<object>()

function findShown(sonner: typeof Sonner, { text, about }: Record<string, unknown>) {
  for (const toast of sonner.getToasts()) {
    const props = 'componentProps' in toast && (toast.componentProps as Record<string, unknown>)
    if (props && props.text === text && props.about === about && !leaving.has(props))
      return { id: toast.id, repeats: Number(props.repeats ?? 0) }
  }
  return undefined
}

const say = (kind: ToastKind) => (text: string, options?: ToastOptions) =>
  show(undefined, { kind, text, about: options?.about }, options)

/** Each function returns the toast's id. A text that still shows is renewed where it stands. */
export const toast = {
  success: say('success'),
  error: say('error'),
  info: say('info'),
  warning: say('warning'),

  /** Shows a component, as one with a question and its answers; its events are properties like `onAccept`. */
  custom: show,

  dismiss(id: string): void {
    if (isToastWanted.value) inTurn(({ sonner }) => sonner.dismiss(id))
  },

  clear(): void {
    if (isToastWanted.value) inTurn(({ sonner }) => sonner.dismiss())
  },
}

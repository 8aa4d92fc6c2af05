// Short notices at the edge of the window. What shows them is loaded with the first one.
import { markRaw, ref, type Component } from 'vue'
import type { toast as Sonner } from 'vue-sonner'

export type ToastKind = 'success' | 'error' | 'info' | 'warning'

export interface ToastOptions {
  /** A toast of the same id is replaced. */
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
  /** At hand with the first toast: each is placed by the height that it has when it comes. */
  ToastMessage: Component
}

const library = Promise.withResolvers<Library>()

/** For the component that shows the toasts, once it does. */
export const startToasts = library.resolve

/** In a narrower window a toast in the middle would cover those at the right, so it joins them. */
const ROOM_FOR_TWO_STACKS = 1128

let lastId = 0

/** @param component a message unless given */
function show(
  component: Component | undefined,
  props: Record<string, unknown>,
  options: ToastOptions = {},
): string {
  const { id = `toast-${++lastId}`, timeout = 3000 } = options
  const position = options.position && innerWidth >= ROOM_FOR_TWO_STACKS ? options.position : undefined
  isToastWanted.value = true
  void library.promise.then(({ sonner, ToastMessage }) => {
    if (typeof props.text === 'string' && isShown(sonner, props)) return
    sonner.custom(markRaw(component ?? ToastMessage), {
      id,
      duration: timeout,
      position,
      componentProps: props,
    })
  })
  return id
}

function isShown(sonner: typeof Sonner, { text, about }: Record<string, unknown>): boolean {
  return sonner.getToasts().some((toast) => {
    const shown = 'componentProps' in toast && (toast.componentProps as Record<string, unknown>)
    return shown && shown.text === text && shown.about === about
  })
}

const say = (kind: ToastKind) => (text: string, options?: ToastOptions) =>
  show(undefined, { kind, text, about: options?.about }, options)

/** Each answers the toast's id. A text that still shows isn't shown a second time. */
export const toast = {
  success: say('success'),
  error: say('error'),
  info: say('info'),
  warning: say('warning'),

  /** Shows a component, as one with a question and its answers; its events are properties like `onAccept`. */
  custom: show,

  dismiss(id: string): void {
    if (isToastWanted.value) void library.promise.then(({ sonner }) => sonner.dismiss(id))
  },

  clear(): void {
    if (isToastWanted.value) void library.promise.then(({ sonner }) => sonner.dismiss())
  },
}

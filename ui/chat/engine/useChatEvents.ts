// Lets a view hear the chat engine for as long as it exists.
import { onScopeDispose } from 'vue'
import { emitter, type ChatApiEvents } from '#ui/chat/engine/emitter.ts'

export function onChatEvent<Name extends keyof ChatApiEvents>(
  name: Name,
  listener: (...payload: ChatApiEvents[Name]) => unknown,
): void {
  onScopeDispose(emitter.on(name, listener))
}

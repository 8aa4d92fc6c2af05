// What the actions of the `chat` module share.
import type { ChatState } from '#ui/chat/engine/store/chatState.ts'
import { sessionMutations } from '#ui/chat/engine/store/sessionMutations.ts'
import { viewMutations } from '#ui/chat/engine/store/viewMutations.ts'
import type { ActionContext } from '#ui/state/operations.ts'

export const mutations = { ...sessionMutations, ...viewMutations }

export type Context = ActionContext<ChatState, typeof mutations>

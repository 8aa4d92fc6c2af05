// The states of the chat's synchronisation with its server.
import { shallowRef, type Ref } from 'vue'
import { createActor, createMachine } from 'xstate'

export type ChatSyncState = 'disconnected' | 'syncing' | 'resyncing' | 'synced'
export type ChatSyncEvent = 'GET_SYNC' | 'RECEIVE_SYNC' | 'SAVE_SYNC' | 'RESYNC' | 'DISCONNECT' | 'RESET'

const chatSyncMachine = createMachine({
  types: { events: {} as { type: ChatSyncEvent } },
  initial: 'disconnected',
  on: { RESET: '.disconnected', DISCONNECT: '.disconnected', RESYNC: '.resyncing' },
  states: {
    disconnected: { on: { GET_SYNC: 'syncing' } },
    syncing: { on: { SAVE_SYNC: 'synced' } },
    resyncing: { on: { SAVE_SYNC: 'synced' } },
    synced: { on: { GET_SYNC: 'syncing' } },
  },
})

const chatSyncActor = createActor(chatSyncMachine).start()

const state = shallowRef<ChatSyncState>('disconnected')
chatSyncActor.subscribe(({ value }) => (state.value = value as ChatSyncState))

/** The actor's state, for views. When it turns "synced", what a view read before may be out of date. */
export const chatSyncState: Readonly<Ref<ChatSyncState>> = state

export function makeChatStateMachineTransition(type: ChatSyncEvent): void {
  chatSyncActor.send({ type })
}

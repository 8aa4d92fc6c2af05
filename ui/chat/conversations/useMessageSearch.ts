// Searches the stored messages for what stands in the sidebar's search field.
import { watch } from 'vue'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { parseSearchQuery } from '#ui/chat/engine/text/searchTokens.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

/** A voice message has no text: it is found by what it is called. */
const namesVoiceMessages = (token: string) =>
  t('chat.voice-message').toLowerCase().includes(token.replaceAll(/^"|"$/g, '').toLowerCase())

async function updateSearchResults(text: string): Promise<void> {
  const tokens = parseSearchQuery(text)
  if (tokens.length === 0) {
    await dispatch('clearMessagesSearchResults')
    return
  }
  try {
    const hits = await DatabaseServiceFactory.get().searchForMessage(tokens, tokens.some(namesVoiceMessages))
    if (store.state.conversationsSidebarFilter === text) await dispatch('setMessagesSearchResults', hits)
  } catch (error) {
    logger.chat.warn('The search for messages failed', { error: String(error) })
  }
}

export function useMessageSearch(): void {
  // The SMS tab has the same field, and lists no chat messages.
  const searched = () =>
    store.state.activeNavigationTab === NavigationTab.SMS ? '' : store.state.conversationsSidebarFilter
  // What was typed during a synchronisation has been looked for among too few messages.
  watch([searched, chatSyncState], ([text]) => updateSearchResults(text), { immediate: true })
}

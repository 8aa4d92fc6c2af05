// Calls and chats as their engines report them to the conversations list.
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Conversation } from '#ui/state/conversations/conversation.ts'
import { currentRoute, openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import type { RootState } from '#ui/state/root/rootState.ts'

export const conversationMutations = {
  conversationsPushCallSession({ conversationsList }: RootState, call: CallSession): void {
    conversationsList.addCallSession(call)
  },

  conversationsPushChatSession({ conversationsList }: RootState, session: ChatSession): void {
    conversationsList.addChatSession(session)
  },

  conversationsPushChatSessions({ conversationsList }: RootState, sessions: readonly ChatSession[]): void {
    conversationsList.addChatSessions(sessions)
  },

  conversationsUpdateChatSession({ conversationsList }: RootState, session: ChatSession): void {
    conversationsList.updateChatSession(session)
  },

  conversationsDeleteChatSessions({ conversationsList }: RootState, ids: readonly string[]): void {
    for (const id of ids) conversationsList.removeChatSession(id)
  },

  /** The call has a new other party; `newIndex` is -1 when that party has no entry yet. */
  conversationsMoveCallSession(
    { conversationsList }: RootState,
    { oldIndex, newIndex }: { oldIndex: number; newIndex: number },
  ): void {
    if (newIndex === -1) conversationsList.moveCreateCallSession(oldIndex)
    else conversationsList.moveCallSession(oldIndex, newIndex)
  },

  conversationsDeleteCallSession(
    state: RootState,
    { uid, connectedNum }: { uid: string; connectedNum: string },
  ): void {
    const { conversationsList } = state
    const entry = conversationsList.find(({ call_session }) => call_session?.call.uid === uid)
    forgetCall(state, entry)
    leavePageOf(state, entry, connectedNum)
    const confid = entry?.call_session?.confid
    if (confid) leaveRoute(RouteNames.CONFERENCE_DETAIL, 'confid', confid)
    conversationsList.removeCallSessionByUid(uid)
  },

  conversationsDeleteCallSessionSip(state: RootState, { request }: SipSession): void {
    const { conversationsList } = state
    const entry = conversationsList.find(
      ({ call_session }) => call_session?.sip_session?.request.callId === request.callId,
    )
    forgetCall(state, entry)
    leavePageOf(state, entry, entry?.call_session?.number)
    conversationsList.removeCallSessionBySipId(request.callId)
  },
}

/** The selected contact was shown with the call, and is shown with the chat from now on. */
function forgetCall(state: RootState, entry: Conversation | undefined): void {
  const { selectedExtension: selected } = state
  const ended = entry?.call_session
  if (selected && ended && selected.callSession?.isSameCallSession(ended))
    state.selectedExtension = { extension: selected.extension, callSession: null }
}

/** Nothing is left to show on the page of a number whose last call has ended and which has no chat. */
function leavePageOf(
  { conversationsList }: RootState,
  entry: Conversation | undefined,
  number: string | null | undefined,
): void {
  if (!entry || entry.chat_session || !number) return
  const hasAnother = conversationsList.find((other) => other !== entry && other.remote_extension === number)
  if (!hasAnother) leaveRoute(RouteNames.CONTACT_DETAIL, 'extension', number)
}

/** The call history takes the page's place, or a step back would lead to it, where nothing is left to show. */
function leaveRoute(name: string, parameter: string, value: string): void {
  const route = currentRoute()
  const shown: Record<string, unknown> = route?.params ?? {}
  if (route?.name === name && shown[parameter] === value)
    void openRoute({ name: RouteNames.VOICE_CALL_HISTORY_ALL, replace: true })
}

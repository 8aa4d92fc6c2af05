// What the user has typed and not sent. It lies outside the store, which every lost link resets, and only in memory.
import { reactive } from 'vue'
import type { MentionPosition, MessageDraft } from '#ui/chat/records/messageDraft.ts'
import type { SmsDraftMessage } from '#ui/sms/records/draft.ts'
import type { SMSMessage } from '#ui/sms/records/sms.ts'

export const drafts = reactive({
  /** By session id. */
  chat: new Map<string, MessageDraft>(),
  chatMentions: new Map<string, MentionPosition[]>(),
  /** By the id of the thread's root message. */
  thread: new Map<string, MessageDraft>(),
  threadMentions: new Map<string, MentionPosition[]>(),
  /** By conversation id. */
  sms: new Map<string, SmsDraftMessage>(),
  /** The picture messages whose upload failed, by uid. */
  smsUnsent: new Map<string, SMSMessage>(),
})

let owner: string | undefined

/** At each sign-in. A group has the same id for all its members, so only the same user finds the drafts again. */
export function claimDrafts(userId: string): void {
  if (userId !== owner) forgetDrafts()
  owner = userId
}

/** At a sign-out. What a composer saves after this has no owner, and goes at the next sign-in. */
export function forgetDrafts(): void {
  owner = undefined
  for (const kept of Object.values(drafts)) kept.clear()
}

// What the user is writing outlasts a reload of the page, too: meanwhile it lies in the storage of the tab, without files.
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { listOrEmpty, parseRecord } from '#ui/foundation/checks.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { SmsDraftMessage } from '#ui/sms/records/draft.ts'

const KEY = 'texts-over-reload'
const forget = () => sessionStorage.removeItem(KEY)
onEnd('user', forget)

/** Each with what an entry begins as. */
const kept = {
  chat: () => new MessageDraft(),
  chatMentions: () => [],
  thread: () => new MessageDraft(),
  threadMentions: () => [],
  sms: () => new SmsDraftMessage(),
  tickets: () => ({}),
} satisfies { [Name in keyof typeof drafts]?: () => object }
const names = Object.keys(kept) as (keyof typeof kept)[]

export function leaveTexts(userId: string): void {
  const texts = names.map((name) => [name, [...drafts[name]]])
  const withoutFiles = (key: string, value: unknown) => (/files$/i.test(key) ? [] : value)
  sessionStorage.setItem(KEY, JSON.stringify({ userId, ...Object.fromEntries(texts) }, withoutFiles))
}

/** Only the same user finds them. */
export function takeTexts(userId: string): void {
  const left = parseRecord(sessionStorage.getItem(KEY))
  forget()
  if (left?.userId !== userId) return
  for (const name of names)
    for (const [id, entry] of listOrEmpty(left[name]) as [string, object][])
      (drafts[name] as Map<string, object>).set(id, Object.assign(kept[name](), entry))
}

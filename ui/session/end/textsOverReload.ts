// What the user is writing outlasts a reload of the page and a restart of the desktop program, too: meanwhile it lies in
// the page storage. Files have no room there, so the user is told which ones are missing.
import { unref } from 'vue'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { isRecord, parseRecord } from '#ui/foundation/checks.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'
import { drafts, openForms, openness } from '#ui/foundation/drafts.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { runAll } from '#ui/foundation/steps.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { SmsDraftMessage } from '#ui/sms/records/draft.ts'

const KEY = 'text-over-reload '
/** That of a tab ends with the desktop program. Of a browser's tabs, each has its own texts. */
const storage = isDesktop ? localStorage : sessionStorage

/** Each with what an entry begins as, if that has parts. */
const kept = {
  chat: () => new MessageDraft(),
  chatMentions: () => [],
  thread: () => new MessageDraft(),
  threadMentions: () => [],
  meeting: undefined,
  sms: () => new SmsDraftMessage(),
  tickets: () => ({}),
  notes: undefined,
  notesBefore: undefined,
  crm: undefined,
  forms: undefined,
} satisfies { [Name in keyof typeof drafts]?: (() => object) | undefined }

interface LeftText {
  userId: string
  name: keyof typeof kept
  id: string
  entry: object | string
}

interface LostFiles {
  userId: string
  lost: string[]
}

function fileOf(value: unknown): File | undefined {
  const file = isRecord(value) && 'file' in value ? value.file : value
  return file instanceof File ? file : undefined
}

function takeItems(): string[] {
  const items = Object.entries(storage).filter(([key]) => key.startsWith(KEY))
  for (const [key] of items) storage.removeItem(key)
  return items.map(([, text]) => String(text))
}
onEnd('user', takeItems)

export function leaveTexts(userId: string): void {
  const forms = new Map(drafts.forms)
  runAll([...openForms].map((leave) => () => leave(forms)))
  for (const key of openness) forms.delete(key)
  const pictureMessages = [...drafts.smsUnsent.values(), ...drafts.smsUploading.values()]
  const lost = pictureMessages.flatMap(({ files }) => files.map(({ name }) => name))
  if ([...drafts.voice.values()].some(({ sound }) => sound)) lost.push(t('chat.voice-message'))
  function withoutFiles(key: string, value: unknown): unknown {
    // Nobody will hear the answer.
    if (key === 'isBusy' || value instanceof Promise) return undefined
    // The form that had it shows that it is missing.
    if (value instanceof File) return undefined
    if (!Array.isArray(value)) return value
    lost.push(...value.flatMap((one) => fileOf(one)?.name ?? []))
    return value.filter((one) => !fileOf(one))
  }
  const texts = (Object.keys(kept) as LeftText['name'][]).flatMap((name) =>
    [...(name === 'forms' ? forms : drafts[name])].map(([id, entry]) =>
      JSON.stringify({ userId, name, id, entry: unref(entry) }, withoutFiles),
    ),
  )
  if (lost.length > 0) texts.push(JSON.stringify({ userId, lost } satisfies LostFiles))
  // One that has no room, such as a mail with large pictures, takes none of the others with it.
  texts.sort((one, other) => one.length - other.length)
  const keyAt = (at: number) => KEY + String(at)
  // A program that quits lets its page do this twice, and ends in the middle of the second time.
  if (!(keyAt(texts.length) in storage) && texts.every((text, at) => storage.getItem(keyAt(at)) === text))
    return
  takeItems()
  runAll(texts.map((text, at) => () => storage.setItem(keyAt(at), text)))
}

/** Only the same user finds them. */
export function takeTexts(userId: string): void {
  for (const item of takeItems()) {
    const left = parseRecord(item) as LeftText | LostFiles | undefined
    if (left?.userId !== userId) continue
    if ('lost' in left) {
      const names = [...new Set(left.lost)].join(', ')
      toast.warning(t('files.missing-since-reload', { names }), { timeout: Infinity })
    }
    // The page may have been reloaded to a version that knows other drafts.
    else if (left.name in kept) {
      const start = kept[left.name]
      const entry = start ? Object.assign(start(), left.entry) : left.entry
      ;(drafts[left.name] as Map<string, unknown>).set(left.id, entry)
    }
  }
}

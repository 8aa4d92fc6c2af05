// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import NotesEditor from '#ui/contactCentre/details/NotesEditor.vue'
import { drafts } from '#ui/foundation/drafts.ts'
import { mount } from '#ui/testing/mount.ts'

test('what is typed while the notes are being saved, or refused, stays', async () => {
  const answers: ((isSaved: boolean) => void)[] = []
  const save = () => new Promise<boolean>((resolve) => answers.push(resolve))
  const { root } = mount(NotesEditor, { id: 'a', notes: '', save })
  const submit = async (isSaved: boolean, typedOn: string) => {
    await nextTick()
    root.querySelector('form')?.dispatchEvent(new Event('submit'))
    drafts.notes.set('a', typedOn)
    answers.pop()?.(isSaved)
    await new Promise((resolve) => setTimeout(resolve))
  }
  drafts.notes.set('a', 'Needs')
  await submit(true, 'Needs a pass')
  expect(drafts.notes.get('a')).toBe('Needs a pass')
  await submit(false, 'Needs a pass')
  expect(root.querySelector('textarea')?.value).toBe('Needs a pass')
  await submit(true, 'Needs a pass')
  expect(drafts.notes.has('a')).toBe(false)
})

test.each([
  ['', 'Call back', 'Wants cups', 'Wants cups\nCall back'],
  ['', 'Call back', 'Call back', 'Call back'],
  ['Wants cups', 'Wants cups. Call back', 'Wants cups. Sent', 'Wants cups. Call back. Sent'],
  ['Wants cups', 'Wants two cups', 'Has bowls', 'Has bowls\nWants two cups'],
  ['Wants cups', 'Wants bowls', 'Sent. Wants cups', 'Sent. Wants bowls'],
])(
  'notes on %j that are half typed as a colleague writes some keep both: %j and %j',
  async (before, mine, theirs, both) => {
    drafts.notes.clear()
    const { root, unmount } = mount(NotesEditor, { id: 'a', notes: before, save: () => true })
    const field = root.querySelector('textarea')!
    field.value = mine
    field.dispatchEvent(new Event('input'))
    unmount()
    const later = mount(NotesEditor, { id: 'a', notes: theirs, save: () => true })
    await nextTick()
    expect(later.root.querySelector('textarea')?.value).toBe(both)
  },
)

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

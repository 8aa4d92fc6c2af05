// The floors check finds what it is there for, and nothing else.
import { expect, test } from 'vitest'
import { findBreaches } from '#scripts/floors.ts'

const breaches = (sources: Record<string, string>) => findBreaches(new Map(Object.entries(sources)))

test.each([
  ['ui/kit/Chip.vue', "import { store } from '#ui/state/store.ts'"],
  ['ui/state/a.ts', "import {\n  type Link,\n  link,\n} from '../session/link.ts'"],
  ['ui/chat/engine/a.ts', "const view = () => import('#ui/chat/View.vue')"],
  ['ui/chat/records/a.ts', "export * from '#ui/kit/a.ts'"],
  ['ui/chat/View.vue', "import '#ui/shell/home.ts'"],
])('%s may not import upward', (file, source) => {
  expect(breaches({ [file]: source })).toEqual([expect.stringContaining(`${file} (floor`)])
})

test('types, wires and records may come from anywhere', () => {
  const source = [
    "import type { Engine } from '#ui/chat/engine/chatApi.ts'",
    "import { Actions } from '#ui/chat/chat.wire.ts'",
    "import { Message } from '#ui/chat/records/message.ts'",
  ].join('\n')
  expect(breaches({ 'ui/storage/a.ts': source })).toEqual([])
})

test('a circle is named file by file', () => {
  expect(
    breaches({
      'ui/chat/a.ts': "import B from '#ui/chat/B.vue'",
      'ui/chat/B.vue': "import { c } from '#ui/sms/c.ts'",
      'ui/sms/c.ts': "import { a } from '#ui/chat/a.ts'",
    }),
  ).toEqual(['A circle: ui/chat/a.ts → ui/chat/B.vue → ui/sms/c.ts → ui/chat/a.ts'])
})

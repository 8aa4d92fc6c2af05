import { expect, test, vi } from 'vitest'
import { computed, reactive } from 'vue'
import { computedPerItem } from '#ui/foundation/lists/computedPerItem.ts'

test('a pass over a list follows a change, and reads only the item that has changed', () => {
  const chats = reactive([{ unread: 1 }, { unread: 2 }, { unread: 3 }])
  const read = vi.fn<(chat: { unread: number }) => number>(({ unread }) => unread)
  const unreadOf = computedPerItem(read)
  const counts = computed(() => chats.map(unreadOf))
  expect(counts.value).toEqual([1, 2, 3])
  read.mockClear()
  chats[1]!.unread = 7
  expect(counts.value).toEqual([1, 7, 3])
  expect(read).toHaveBeenCalledOnce()
})

test('a caller sleeps on while a record of answers says the same', () => {
  const chats = reactive([{ unread: 1 }, { unread: 2 }])
  const standingOf = computedPerItem(
    ({ unread }: { unread: number }) => ({ isUnread: unread > 0 }),
    (before, now) => before.isUnread === now.isUnread,
  )
  const pass = vi.fn<() => boolean[]>(() => chats.map((chat) => standingOf(chat).isUnread))
  const passes = computed(pass)
  expect(passes.value).toEqual([true, true])
  chats[1]!.unread = 7
  expect(passes.value).toEqual([true, true])
  expect(pass).toHaveBeenCalledOnce()
  chats[1]!.unread = 0
  expect(passes.value).toEqual([true, false])
})

import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { useNews } from '#ui/widgets/conversation/useNews.ts'

test('what arrives at the end is heard, and that a message was not sent, but no history', async () => {
  const items = ref<readonly [key: string, text: string][]>([['b', 'Nora: Hello']])
  const hasNewer = ref(false)
  const news = useNews(
    () => items.value,
    ([key]) => key,
    ([, text]) => text,
    () => hasNewer.value,
  )
  const hear = async (...shown: [string, string][]) => {
    const { id } = news.value
    items.value = shown
    await nextTick()
    return news.value.id === id ? '' : news.value.text
  }
  expect(await hear(['a', 'Nora: Older'], ['b', 'Nora: Hello'])).toBe('')
  expect(await hear(['b', 'Nora: Hello'], ['c', 'Nora: ok'])).toBe('Nora: ok')
  expect(await hear(['c', 'Nora: ok'], ['d', 'Nora: ok'], ['own', ''])).toBe('Nora: ok')
  expect(await hear(['d', 'Nora: ok'], ['own', 'Not sent'])).toBe('Not sent')
  hasNewer.value = true
  expect(await hear(['x', 'Nora: Last year'])).toBe('')
  hasNewer.value = false
  expect(await hear(['x', 'Nora: Last year'], ['y', 'Nora: Last page'])).toBe('')
  expect([await hear(), await hear(['first', 'Nora: Hi'])]).toEqual(['', 'Nora: Hi'])
  expect([await hear(), await hear(['x', 'Nora: Last year'], ['y', 'Nora: Last page'])]).toEqual(['', ''])
})

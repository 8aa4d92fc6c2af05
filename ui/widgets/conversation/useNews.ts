// What screen readers hear of an open conversation: what arrives at its end, and what has become of the last messages.
import { computed, ref, watch, type Ref } from 'vue'
import { excerpt } from '#ui/widgets/conversation/excerpt.ts'

/** How many of the last messages are watched. Changes of older ones aren't heard. */
const LAST = 10

/**
 * @param say what is heard of a message, if anything
 * @param hasNewer the last message isn't the newest, so that those after it are history as well
 */
export function useNews<Item>(
  items: () => readonly Item[],
  keyOf: (item: Item) => string,
  say: (item: Item) => string,
  hasNewer: () => boolean,
): Ref<{ id: number; text: string }> {
  /** What is heard. It has an id, so that the same text can be heard a second time. */
  const news = ref({ id: 0, text: '' })
  const texts = computed(
    () =>
      new Map(
        items()
          .slice(-LAST)
          .map((item) => [keyOf(item), excerpt(say(item))]),
      ),
  )

  watch([texts, hasNewer], ([now], [before, hadNewer]) => {
    const formerEnd = [...now.keys()].indexOf([...before.keys()].at(-1) ?? '')
    // Several at once are the history of a conversation that has only just opened.
    const isFirst = before.size === 0 && now.size === 1
    if (hadNewer || (formerEnd < 0 && !isFirst)) return
    const heard = [...now].filter(([key, text], at) => text && (at > formerEnd || before.get(key) === ''))
    const text = heard.map(([, line]) => line).join('\n')
    if (text) news.value = { id: news.value.id + 1, text }
  })
  return news
}

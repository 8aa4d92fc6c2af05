// Plain text with its links. It is drawn as text nodes and as links that lead out of the program, so anybody's text is
// safe in it.
import { h } from 'vue'
import { formatEmojis } from '#ui/widgets/text/emoticons.ts'
import { cutLinks } from '#ui/widgets/text/formatting.ts'
import LongText from '#ui/widgets/text/LongText.vue'
import { marked } from '#ui/widgets/text/MarkedText.ts'
import { strangersLink } from '#ui/widgets/text/strangersLink.ts'

const linked = (text: string) =>
  cutLinks(text).flatMap(({ text: shown, href }) =>
    href ? strangersLink(href, marked(shown)) : marked(shown),
  )

/** With `emojis`, emoticons become emoji. */
export const LinkedText = ({ text, emojis }: { text: string; emojis?: boolean }) =>
  h(
    LongText,
    { text },
    { default: ({ part }: { part: string }) => linked(emojis ? formatEmojis(part) : part) },
  )
LinkedText.props = { text: String, emojis: Boolean }

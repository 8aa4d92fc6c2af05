// Plain text with its links. It makes text nodes and links only, so anybody's text is safe in it.
import { h } from 'vue'
import { cutLinks } from '#ui/widgets/text/formatting.ts'
import { marked } from '#ui/widgets/text/MarkedText.ts'

export const LinkedText = ({ text }: { text: string }) =>
  cutLinks(text).flatMap((piece) =>
    piece.href
      ? h('a', { href: piece.href, target: '_blank', rel: 'noopener noreferrer' }, piece.text)
      : marked(piece.text),
  )
LinkedText.props = ['text']

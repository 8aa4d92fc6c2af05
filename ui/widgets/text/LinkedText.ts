// Plain text with its links. It makes text nodes and links out of the program only, so anybody's text is safe in it.
import { h } from 'vue'
import { foreignAddress } from '#ui/foundation/texts/foreignAddress.ts'
import { cutLinks } from '#ui/widgets/text/formatting.ts'
import { marked } from '#ui/widgets/text/MarkedText.ts'

export const LinkedText = ({ text }: { text: string }) =>
  cutLinks(text).flatMap((piece) =>
    piece.href && foreignAddress(piece.href)
      ? h('a', { href: piece.href, target: '_blank', rel: 'noopener noreferrer' }, piece.text)
      : marked(piece.text),
  )
LinkedText.props = ['text']

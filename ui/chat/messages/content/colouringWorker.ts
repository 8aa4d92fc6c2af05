// Colours code away from the page's thread. It answers in the order in which it was asked.
import { codeTokens } from '#ui/chat/messages/content/codeTokens.ts'

addEventListener('message', ({ data: { code, lang } }: MessageEvent<{ code: string; lang: string }>) => {
  postMessage(codeTokens(code, lang))
})

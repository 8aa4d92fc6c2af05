// Colours code away from the page's thread. Its first message, without any code, says that it has loaded.
import { codeTokens } from '#ui/chat/messages/content/codeTokens.ts'

addEventListener('message', ({ data: { code, lang } }: MessageEvent<{ code: string; lang: string }>) => {
  postMessage(codeTokens(code, lang))
})
postMessage([])

// Has code coloured by a worker, which starts with the first block, and remembers the latest answers.
import { shallowRef, type ShallowRef } from 'vue'
import type { CodeToken } from '#ui/chat/messages/content/codeTokens.ts'
import { logger } from '#ui/foundation/logger.ts'

const REMEMBERED_BLOCKS = 100
/** Drawing more stretches than this would hold up the page. */
const MOST_TOKENS = 1500

type Colouring = ShallowRef<CodeToken[] | undefined>

const known = new Map<string, Colouring>()
const waiting: Colouring[] = []
let worker: Worker | undefined

function startWorker(): Worker {
  const started = new Worker(new URL('./colouringWorker.ts', import.meta.url), { type: 'module' })
  started.addEventListener('message', ({ data }: MessageEvent<CodeToken[]>) => {
    const colouring = waiting.shift()
    if (colouring && data.length <= MOST_TOKENS) colouring.value = data
  })
  started.addEventListener('error', ({ message }) => {
    waiting.shift()
    logger.chat.warn('Code could not be coloured', { error: message })
  })
  return started
}

/** Empty until the worker has answered: the code shows plain meanwhile. */
export function colouringOf(code: string, lang: string): Readonly<Colouring> {
  const key = `${lang}\n${code}`
  let colouring = known.get(key)
  if (colouring) return colouring
  known.set(key, (colouring = shallowRef()))
  const [oldest = ''] = known.keys()
  if (known.size > REMEMBERED_BLOCKS) known.delete(oldest)
  waiting.push(colouring)
  worker ??= startWorker()
  worker.postMessage({ code, lang })
  return colouring
}

// Has code coloured by a worker, which starts with the first block, and remembers the latest answers.
import { shallowRef, type ShallowRef } from 'vue'
import type { CodeToken } from '#ui/chat/messages/content/codeTokens.ts'
import { logger } from '#ui/foundation/logger.ts'

const REMEMBERED_BLOCKS = 100
/** Drawing more stretches than this would hold up the page. */
const MOST_TOKENS = 1500
/** A longer block stays plain: the time for one with few words can grow with the square of its length. */
const MOST_CHARACTERS = 10_000
const MOST_MS = 1000

type Colouring = ShallowRef<CodeToken[] | undefined>
interface Block {
  code: string
  lang: string
  colouring: Colouring
}

const known = new Map<string, Colouring>()
const waiting: Block[] = []
/** The worker says when it has loaded. From then on it gets one block at a time, and has `MOST_MS` for each. */
let worker: Worker | undefined
let isLoaded = false
let current: Block | undefined
let timer: ReturnType<typeof setTimeout> | undefined

function startWorker(): void {
  isLoaded = false
  worker = new Worker(new URL('./colouringWorker.ts', import.meta.url), { type: 'module' })
  worker.addEventListener('message', ({ data }: MessageEvent<CodeToken[]>) => {
    if (current && data.length <= MOST_TOKENS) current.colouring.value = data
    isLoaded = true
    handOver()
  })
  worker.addEventListener('error', ({ message }) => giveUp(message))
}

function handOver(): void {
  clearTimeout(timer)
  current = waiting.shift()
  if (!current) return
  const { code, lang } = current
  worker?.postMessage({ code, lang })
  timer = setTimeout(() => giveUp('It takes too long'), MOST_MS)
}

/** Ends the worker. The current block stays plain, and the next one gets a new worker. */
function giveUp(reason: string): void {
  logger.chat.warn('Code could not be coloured', { error: reason })
  clearTimeout(timer)
  worker?.terminate()
  worker = undefined
  if (!current) waiting.shift()
  current = undefined
  if (waiting.length > 0) startWorker()
}

/**
 * The coloured stretches of some code. They are undefined until the worker has answered, and the code shows plain
 * meanwhile.
 */
export function colouringOf(code: string, lang: string): Readonly<Colouring> {
  const key = `${lang}\n${code}`
  let colouring = known.get(key)
  if (colouring) return colouring
  known.set(key, (colouring = shallowRef()))
  const [oldest = ''] = known.keys()
  if (known.size > REMEMBERED_BLOCKS) known.delete(oldest)
  if (code.length > MOST_CHARACTERS) return colouring
  waiting.push({ code, lang, colouring })
  if (!worker) startWorker()
  else if (isLoaded && !current) handOver()
  return colouring
}

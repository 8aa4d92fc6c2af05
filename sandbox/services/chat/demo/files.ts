// The files in the demo's chats. They lie in `files/`; the chat server keeps only their names.
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { StoredFile } from '#ui/chat/chat.wire.ts'
import type { ChatData } from '../model.ts'

const pathOf = (source: string) => join(import.meta.dirname, 'files', source)

export const readDemoFile = (source: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(readFileSync(pathOf(source)))

export interface DemoFile {
  source: string
  name: string
  type: string
  thumbnail?: [source: string, size: string]
}

export const demoFiles = {
  pier: { source: 'pier.jpg', name: 'Mast on pier 3.jpg', type: 'image', thumbnail: ['pier.jpg', '480x133'] },
  mast: { source: 'mast.jpg', name: 'Station 12.jpg', type: 'image', thumbnail: ['mast.jpg', '300x480'] },
  cups: { source: 'cups.gif', name: 'Spinning again.gif', type: 'gif', thumbnail: ['cups.jpg', '240x180'] },
  film: {
    source: 'pier.webm',
    name: 'View from the pier.webm',
    type: 'video',
    thumbnail: ['film.jpg', '480x270'],
  },
  report: { source: 'report.pdf', name: 'Acceptance report, pier 3.pdf', type: 'pdf' },
  forecast: { source: 'forecast.csv', name: 'Forecast Q2.csv', type: 'other' },
  voice: { source: 'voice.ogg', name: 'voice_message.ogg', type: 'audio' },
} satisfies Record<string, DemoFile>

export type DemoFileName = keyof typeof demoFiles

/** Puts the file on the file service, and gives its record. */
export function addDemoFile({ files }: ChatData, key: DemoFileName): StoredFile {
  const { source, name, type, thumbnail }: DemoFile = demoFiles[key]
  const record: StoredFile = { id: `demo-${source}`, name, type, size: statSync(pathOf(source)).size }
  files.set(`demo-${source}`, { record, source })
  if (!thumbnail) return record
  const [small, thumb_dim] = thumbnail
  files.set(`demo-small-${small}`, { record, source: small })
  return Object.assign(record, {
    thumbnail: `demo-small-${small}`,
    thumb_dim,
    thumb_size: statSync(pathOf(small)).size,
  })
}

// The files that people of the demo send each other. They lie in `demo/`; the servers keep only their names.
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

const pathOf = (source: string) => join(import.meta.dirname, 'demo', source)

export const readDemoFile = (source: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(readFileSync(pathOf(source)))

/** The size of a demo file in bytes. */
export const sizeOfDemoFile = (source: string): number => statSync(pathOf(source)).size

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

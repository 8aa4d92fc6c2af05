// The demo's files on the chat server's file service.
import type { StoredFile } from '#ui/files/fileService.wire.ts'
import { demoFiles, sizeOfDemoFile, type DemoFile, type DemoFileName } from '#sandbox/files/demoFiles.ts'
import type { ChatData } from '#sandbox/services/chat/model.ts'

/** Puts a demo file on the file service, and gives its record. */
export function addDemoFile({ files }: ChatData, key: DemoFileName): StoredFile {
  const { source, name, type, thumbnail }: DemoFile = demoFiles[key]
  const record: StoredFile = { id: `demo-${source}`, name, type, size: sizeOfDemoFile(source) }
  files.set(`demo-${source}`, { record, source })
  if (!thumbnail) return record
  const [small, thumb_dim] = thumbnail
  files.set(`demo-small-${small}`, { record, source: small })
  return Object.assign(record, {
    thumbnail: `demo-small-${small}`,
    thumb_dim,
    thumb_size: sizeOfDemoFile(small),
  })
}

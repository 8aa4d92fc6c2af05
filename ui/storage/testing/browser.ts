// The browser edition's message store on a page of its own, with what tests do to it.
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import { contract } from '#ui/storage/testing/contract.ts'
import { at, message } from '#ui/storage/testing/records.ts'
import { WebSQLiteDatabaseService } from '#ui/storage/web/webSQLiteDatabaseService.ts'

const open = async (name: string) => {
  const store = new WebSQLiteDatabaseService(name)
  await store.initialize()
  return store
}

async function fileOf(name: string): Promise<File> {
  const root = await navigator.storage.getDirectory()
  return (await root.getFileHandle(name, { create: true })).getFile()
}

const storeOnPage = {
  /** What a case of the contract gives on a new store. */
  async runCase(name: string): Promise<unknown> {
    return contract[name]?.run(await open(`${crypto.randomUUID()}.db`))
  },

  /** Stores batch after batch until the page ends. */
  async fill(name: string, batchSize: number): Promise<void> {
    const store = await open(name)
    const first = (await store.get('s')).length
    for (let batch = 0; ; batch++) {
      await new Promise((resolve) => setTimeout(resolve, 20))
      const start = first + batch * batchSize
      const ids = Array.from({ length: batchSize }, (_, index) => start + index)
      await store.addMultiple(
        ids.map((id) => message(`m${id}`, { timestamp: at(id), body: 'lorem '.repeat(2000) })),
      )
    }
  },

  /** How many messages are in the file, and how many of them the full-text index finds. */
  async count(name: string): Promise<number[]> {
    const store = await open(name)
    const found = await store.searchForMessage(['lorem'])
    const counts = [(await store.get('s')).length, found.length]
    // Two stores of one page would take the file from each other.
    await store.release()
    return counts
  },

  /** Opens and clears a store through the factory, as a synchronisation from the start does. */
  async clear(name: string): Promise<number> {
    const store = await DatabaseServiceFactory.create(name)
    await store.add(message('m'))
    DatabaseServiceFactory.disconnect()
    await store.clearDatabase()
    const next = await DatabaseServiceFactory.create(name)
    return (await next.get('s')).length
  },

  /** The session ends in the moment of a write. How many messages the next one finds. */
  async leave(name: string, id = 'm'): Promise<number> {
    const store = await DatabaseServiceFactory.create(name)
    void store.add(message(id))
    DatabaseServiceFactory.disconnect()
    const next = await DatabaseServiceFactory.create(name)
    const { length } = await next.get('s')
    DatabaseServiceFactory.disconnect()
    return length
  },

  /** Adds messages one after another in a session that goes on. How many can be read then. */
  async stay(name: string, ids: string[]): Promise<number> {
    const store = await DatabaseServiceFactory.create(name)
    for (const id of ids) await store.add(message(id))
    return (await store.get('s')).length
  },

  /** A stream of messages comes, and the store stays open. How many of them can be read at once. */
  async receive(name: string, count: number): Promise<number> {
    const store = await open(name)
    await store.add(message('first'))
    for (let id = 1; id < count; id++)
      await store.addIfSessionMessagesAreStored(message(`m${id}`, { timestamp: at(id) }))
    return (await store.get('s')).length
  },

  async writeFile(name: string, content: string): Promise<void> {
    const root = await navigator.storage.getDirectory()
    const stream = await (await root.getFileHandle(name, { create: true })).createWritable()
    await stream.write(content)
    await stream.close()
  },

  async readFile(name: string): Promise<string> {
    return (await fileOf(name)).text()
  },

  async fileSize(name: string): Promise<number> {
    return (await fileOf(name)).size
  },
}

declare global {
  var store: typeof storeOnPage
}
globalThis.store = storeOnPage

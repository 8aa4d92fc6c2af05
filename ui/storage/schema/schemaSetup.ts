// Brings the user's file to the current schema, and keeps the settings that lie in it.
import { logger } from '#ui/foundation/logger.ts'
import { indexesOff, indexesOn, isChatDbIndexingEnabled, partialIndexes } from '#ui/storage/schema/indexes.ts'
import { migrations } from '#ui/storage/schema/migrations/index.ts'
import { runMigrations } from '#ui/storage/schema/runMigrations.ts'
import { chatTables, FTS_INDEXES, ftsTriggers, otherTables } from '#ui/storage/schema/schema.ts'
import { Connection } from '#ui/storage/tables/connection.ts'

const setSetting = 'INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)'

export abstract class SchemaSetup extends Connection {
  /** Resolves with whether what was in the file has changed. */
  protected async setupSchema(): Promise<boolean> {
    await this.createTables()
    const migrated = await this.runPendingMigrations()
    return (await this.rebuildFtsIndexes()) || migrated
  }

  /**
   * Creates what is missing. The statements run in this order, and nobody waits for each answer: on the desktop that
   * takes longer than the work.
   */
  async createTables(): Promise<void> {
    await Promise.all([
      this.writeBatch(chatTables.map((sql) => ({ sql }))),
      this.createFtsTriggers(),
      this.createIndexes(),
      this.writeBatch(otherTables.map((sql) => ({ sql }))),
    ])
  }

  async createFtsTriggers(): Promise<void> {
    await Promise.all(
      ftsTriggers.map(({ kind, sql }) =>
        this.attemptWrite(`Can not create messages_fts ${kind} trigger`, sql, []),
      ),
    )
  }

  async createIndexes(): Promise<void> {
    const started = Date.now()
    const indexesEnabled = isChatDbIndexingEnabled()
    const statements = [...(indexesEnabled ? indexesOn : indexesOff), ...partialIndexes]
    await this.attempt(
      'Can not apply index mode',
      undefined,
      async () => {
        await this.writeBatch(statements.map((sql) => ({ sql })))
        logger.database.debug('createIndexes finished', { indexesEnabled, totalMs: Date.now() - started })
      },
      { indexesEnabled },
    )
  }

  runPendingMigrations(): Promise<boolean> {
    const executor = {
      getSchemaVersion: async () => Number((await this.query('PRAGMA user_version'))[0]?.user_version ?? 0),
      setSchemaVersion: (version: number) => this.write(`PRAGMA user_version = ${version}`),
      executeSql: (sql: string) => this.write(sql),
      columnExists: async (table: string, column: string) =>
        (await this.query(`PRAGMA table_info(${table})`)).some(({ name }) => name === column),
    }
    return runMigrations(executor, migrations)
  }

  /** Resolves with whether an index was rebuilt. One that fails is tried again at the next opening. */
  async rebuildFtsIndexes(): Promise<boolean> {
    let rebuilt = false
    for (const { table, version } of FTS_INDEXES)
      await this.attempt(
        'FTS index rebuild failed; will retry next launch',
        undefined,
        async () => {
          const key = `fts_rebuild_${table}`
          if (Number(await this.getSettingValue(key)) >= version) return
          await this.write(`INSERT INTO ${table} (${table}) VALUES ('rebuild')`)
          await this.setSettingValue(key, String(version))
          rebuilt = true
        },
        { table },
      )
    return rebuilt
  }

  getSettingValue(key: string): Promise<string | null> {
    return this.attempt('Error reading setting value', null, async () => {
      const [row] = await this.query('SELECT value FROM settings WHERE key = ?', [key])
      return typeof row?.value === 'string' ? row.value : null
    })
  }

  setSettingValue(key: string, value: string): Promise<void> {
    return this.write(setSetting, [key, value])
  }

  deleteSettingValue(key: string): Promise<void> {
    return this.write('DELETE FROM settings WHERE key = ?', [key])
  }
}

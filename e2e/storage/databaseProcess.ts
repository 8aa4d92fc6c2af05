// Runs the host's statement executor in a process of its own, which a test can kill. Started as a program, this file is
// that process.
import { fork } from 'node:child_process'
import { join } from 'node:path'
import { databaseHost, type DatabaseMembers } from '#e2e/storage/databaseHost.ts'

type Member = keyof DatabaseMembers
type Question = [id: number, member: Member, args: unknown[]]
type Answer = [id: number, outcome: { value: unknown } | { error: string }]

export interface DatabaseProcess extends DatabaseMembers {
  /** Ends the process at once, as a power cut would. What it hasn't answered rejects. */
  kill(): void
}

export function startDatabaseProcess(folder: string): DatabaseProcess {
  const child = fork(import.meta.filename, [folder], {
    serialization: 'advanced',
    execArgv: [],
    // A test starts many of these processes, and the cache spares them from compiling the code each time.
    env: { ...process.env, NODE_COMPILE_CACHE: join(folder, 'compiled') },
  })
  const waiting = new Map<number, PromiseWithResolvers<never>>()
  let asked = 0
  child.on('message', ([id, outcome]: Answer) => {
    if ('value' in outcome) waiting.get(id)?.resolve(outcome.value as never)
    else waiting.get(id)?.reject(new Error(outcome.error))
    waiting.delete(id)
  })
  child.on('exit', () => {
    for (const { reject } of waiting.values()) reject(new Error('The host is gone'))
  })
  const ask =
    (member: Member) =>
    (...args: unknown[]): Promise<never> => {
      const answer = Promise.withResolvers<never>()
      waiting.set(++asked, answer)
      child.send([asked, member, args] satisfies Question, (error) => error && answer.reject(error))
      return answer.promise
    }
  return {
    connectDatabase: ask('connectDatabase'),
    query: ask('query'),
    write: ask('write'),
    writeBatch: ask('writeBatch'),
    setDatabaseAside: ask('setDatabaseAside'),
    clearDatabase: ask('clearDatabase'),
    kill: () => void child.kill('SIGKILL'),
  }
}

if (import.meta.main) {
  console.debug = () => undefined
  const host = databaseHost(process.argv[2] ?? '')
  process.on('message', ([id, member, args]: Question) => {
    const run = host[member] as (...args: unknown[]) => Promise<unknown>
    const answer = (outcome: Answer[1]) => process.send?.([id, outcome] satisfies Answer)
    run(...args).then(
      (value) => answer({ value }),
      (error: unknown) => answer({ error: String(error) }),
    )
  })
}

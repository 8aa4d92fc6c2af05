// What a program costs with all its processes, as Linux counts it.
import assert from 'node:assert/strict'
import { readdirSync, readFileSync } from 'node:fs'

/** Reads a file of `/proc`; empty for a process that has ended meanwhile. */
function read(pid: number, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8')
  } catch {
    return ''
  }
}

/** The fields of `stat` behind the name, which may have spaces. The first is the third that proc(5) describes. */
const statusOf = (pid: number): number[] =>
  read(pid, 'stat')
    .replace(/^.*\) /, '')
    .split(' ')
    .map(Number)

const sum = (values: Iterable<number>): number => [...values].reduce((all, value) => all + value, 0)

const childrenOf = (parent: number): number[] =>
  readdirSync('/proc')
    .map(Number)
    .filter((pid) => pid > 0 && statusOf(pid)[1] === parent)

/** The process, with all that it has started. */
export const familyOf = (pid: number): number[] => [pid, ...childrenOf(pid).flatMap(familyOf)]

export function childStartedWith(argument: string): number {
  const child = childrenOf(process.pid).find((pid) => read(pid, 'cmdline').includes(argument))
  return child ?? assert.fail(`Nothing was started with ${argument}`)
}

const TICK_MS = 10

/** Milliseconds of processor time since the processes started, with those of children that have ended. */
export const processorTime = (pids: number[]): number =>
  sum(pids.flatMap((pid) => statusOf(pid).slice(11, 15))) * TICK_MS

/**
 * The kilobytes of memory that the processes take. What they share counts once. So does a mapped file, and in full: the
 * kernel's proportional figure would divide the browser's code by however many browsers run on the machine.
 */
export function memory(pids: number[]): number {
  const size = (text: string, field: string) =>
    Number(new RegExp(`^${field}: +(\\d+)`, 'm').exec(text)?.[1] ?? 0)
  const files = new Map<string, number>()
  let own = 0
  for (const pid of pids) {
    const totals = read(pid, 'smaps_rollup')
    own += size(totals, 'Pss_Anon') + size(totals, 'Pss_Shmem')
    for (const mapping of read(pid, 'smaps').split(/^(?=[\da-f]+-)/m)) {
      const part = /^\S+ ...p (\S+ \S+ [1-9]\d*) /.exec(mapping)?.[1]
      if (part)
        files.set(part, Math.max(files.get(part) ?? 0, size(mapping, 'Rss') - size(mapping, 'Anonymous')))
    }
  }
  return own + sum(files.values())
}

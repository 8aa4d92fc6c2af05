// Tells the pages which commit they were built from.
import { spawnSync } from 'node:child_process'
import type { Plugin } from 'vite'

/** The commit of the sources; empty outside a repository. */
function readRevision(): string {
  const { DRONE_COMMIT_SHA } = process.env
  if (DRONE_COMMIT_SHA) return DRONE_COMMIT_SHA.slice(0, 7)
  const git = spawnSync('git', ['rev-parse', '--short', 'HEAD'], {
    cwd: import.meta.dirname,
    encoding: 'utf8',
  })
  return git.status === 0 ? git.stdout.trim() : ''
}

export const gitRevisionPlugin = (): Plugin => ({
  name: 'git-revision',
  config: () => ({ define: { __GIT_REVISION__: JSON.stringify(readRevision()) } }),
})

import type { Git } from '../../base/process/git'
import { refHead, symbolicRef } from './gitFacts'

const FETCH_TIMEOUT_MS = 45_000
const ASK_REMOTE_TIMEOUT_MS = 15_000

export interface WorktreeBase {
  ref: string | null
  head: string | null
  remote: string | null
  fetch: { attempted: boolean; ok: boolean; error: string | null }
  source: 'remote_default' | 'local_head' | 'none'
}

/**
 * What a new worktree is cut from: the remote's default branch, as fresh as it can be had, else the local HEAD. A project
 * inside a larger repository has to be there.
 */
export async function resolveBase(git: Git, root: string, prefix = ''): Promise<WorktreeBase> {
  const holdsProject = async (head: string) =>
    !prefix || (await git.runGit(root, ['rev-parse', '--verify', '--quiet', `${head}:${prefix}`])).ok
  const remotes = (await git.runGit(root, ['remote'])).stdout.split('\n')
  const remote = remotes.includes('origin') ? 'origin' : remotes[0] || null
  const fetch = remote ? await fetchFrom(git, root, remote) : { attempted: false, ok: false, error: null }

  const published = remote && (await remoteDefault(git, root, remote))
  if (published && (await holdsProject(published.head)))
    return { ...published, remote, fetch, source: 'remote_default' }
  const head = await refHead(git, root, 'HEAD')
  if (!head || !(await holdsProject(head))) return { ref: null, head: null, remote, fetch, source: 'none' }
  return { ref: 'HEAD', head, remote, fetch, source: 'local_head' }
}

async function fetchFrom(git: Git, root: string, remote: string): Promise<WorktreeBase['fetch']> {
  // Git would also fetch for submodules that aren't checked out, with the programs that their stored repositories name.
  const { ok, stderr, error, status } = await git.runGit(
    root,
    ['fetch', '--no-recurse-submodules', '--', remote],
    { timeoutMs: FETCH_TIMEOUT_MS },
  )
  return { attempted: true, ok, error: ok ? null : stderr || error || `exit ${status}` }
}

async function remoteDefault(git: Git, root: string, remote: string) {
  const pointer = `refs/remotes/${remote}/HEAD`
  const resolved = async (ref?: string | null) => {
    const head = ref && (await refHead(git, root, ref))
    return ref && head ? { ref, head } : null
  }
  const known = await resolved(await symbolicRef(git, root, pointer))
  if (known) return known

  const { stdout } = await git.runGit(root, ['ls-remote', '--symref', '--', remote, 'HEAD'], {
    timeoutMs: ASK_REMOTE_TIMEOUT_MS,
  })
  const branch = /^ref: refs\/heads\/(.+)\tHEAD$/m.exec(stdout)?.[1]
  const answer = await resolved(branch && `${remote}/${branch}`)
  // Only spares the next tick the question, so it may fail.
  if (answer) await git.runGit(root, ['symbolic-ref', pointer, `refs/remotes/${answer.ref}`])
  return answer
}

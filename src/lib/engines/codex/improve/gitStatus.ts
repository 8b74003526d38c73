/** What `git status` says of a repository, and whether a run can begin from it. */
import type { Git } from '../../../base/process/git'
import { pluralize } from '../../../base/text/pluralize'
import type { Preflight } from './receipt'

const LISTED_PATHS = 40
const GENERATED_STATE =
  /^nuvro\/(?:status\/now\.md|team\/[^/]+\/(?:goals\.json|goals\.md|now\.md|logs\/\d{4}-\d\d-\d\d\.md))$/

export interface Change {
  path: string
  isConflict: boolean
  /** Teammates rewrite these files all day: they neither block a run nor make a candidate. */
  isGenerated: boolean
}

export const isLocalCodexImproveGeneratedStatePath = (path: string): boolean =>
  GENERATED_STATE.test(path.replaceAll('\\', '/'))

/** Reads the output of `-z`, where no path is quoted and a rename's old name is an entry of its own. */
export function parseGitStatus(output: string): Change[] {
  const entries = output.split('\0')
  const changes: Change[] = []
  for (let entry = entries.shift(); entry; entry = entries.shift()) {
    const [letters, path] = [entry.slice(0, 2), entry.slice(3)]
    const formerPath = /[RC]/.test(letters) ? entries.shift() : undefined
    changes.push({
      path,
      isConflict: /U|AA|DD/.test(letters),
      isGenerated: [path, formerPath ?? path].every(isLocalCodexImproveGeneratedStatePath),
    })
  }
  return changes
}

export const pathsOf = (changes: readonly Change[], most: number): string[] =>
  changes.slice(0, most).map(({ path }) => path)

/** A candidate is cut from the last commit, so the person's checkout must not differ from it. Untracked files may. */
export async function localCodexImprovePreflight(runGit: Git['runGit'], root: string): Promise<Preflight> {
  const [status, head, branch] = await Promise.all([
    runGit(root, ['status', '--porcelain=v1', '--untracked-files=no', '-z'], { timeoutMs: 10_000 }),
    runGit(root, ['rev-parse', 'HEAD'], { timeoutMs: 5000 }),
    runGit(root, ['rev-parse', '--abbrev-ref', 'HEAD'], { timeoutMs: 5000 }),
  ])
  const sourceHead = head.ok ? head.stdout : ''
  const changes = status.ok && sourceHead ? parseGitStatus(status.stdout) : []
  const conflicts = changes.filter(change => change.isConflict)
  const tracked = changes.filter(change => !change.isGenerated)
  const generated = changes.filter(change => change.isGenerated)

  const before = 'before running Improve once.'
  function refusal(): string | undefined {
    if (!status.ok) return status.stderr || status.error || `Could not inspect git status ${before}`
    if (!sourceHead) return head.stderr || head.error || `Could not resolve source HEAD ${before}`
    if (conflicts.length > 0) return `Resolve ${pluralize(conflicts.length, 'conflicted file')} ${before}`
    if (tracked.length > 0)
      return `Commit, stash, or discard ${pluralize(tracked.length, 'tracked source change')} ${before}`
  }
  const reason = refusal()
  return {
    ok: !reason,
    reason,
    sourceRef: branch.ok ? branch.stdout : '',
    sourceHead,
    sourceHeadShort: sourceHead.slice(0, 12),
    conflicts: pathsOf(conflicts, LISTED_PATHS),
    trackedChanges: pathsOf(tracked, LISTED_PATHS),
    generatedStateChanges: pathsOf(generated, LISTED_PATHS),
  }
}

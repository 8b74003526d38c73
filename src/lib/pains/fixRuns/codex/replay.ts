/** Applies an earlier Codex candidate to the new main, without a model. It is verified and reviewed like any other. */
import { createHash } from 'node:crypto'
import { closeSync, constants, fstatSync, lstatSync, openSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { FULL_STATUS, runGit } from '../commands'

export const REPLAY_CAP = 256 * 1024
/** The path at which the fleet puts the patch of an earlier attempt. */
export const RETRY_PATCH = '.nuvro/native-retry.patch'

export interface ReplayRecord {
  /** The commit of main to which the patch applies. */
  base: string
  /** The digest of the patch. */
  sha256: string
  bytes: number
  /** The run that made the candidate. */
  runId: string
  engine: 'codex'
  model: string
  commit: string
  tree: string
}

export interface ReplayPlace {
  cwd: string
  env: NodeJS.ProcessEnv
  output: { write(text: string): unknown }
}

/**
 * False if Codex must build after all. Throws if the patch isn't the recorded one. Call this only inside the sandbox.
 */
export function replayRetainedCodex(
  record: ReplayRecord | null,
  options: { model?: string },
  { cwd, env, output }: ReplayPlace,
): boolean {
  if (!record) return false
  const { base, commit, tree, model, runId } = record
  const patch = readPatch(cwd, record)
  const git = (args: string[], input?: Buffer) =>
    runGit(cwd, args, { env: { ...env, ...committer(env) }, input, timeout: 30_000, maxBuffer: REPLAY_CAP })
  function isClean() {
    const { status, stdout } = git(FULL_STATUS)
    return status === 0 && !stdout.trim()
  }

  const obstacle =
    (options.model !== model && 'the requested model changed') ||
    loginObstacle(env) ||
    ((git(['rev-parse', 'HEAD']).stdout.trim() !== base || !isClean()) &&
      'the captured baseline is not clean and current') ||
    (git(['apply', '--check', '--index', '-'], patch).status !== 0 &&
      'the retained patch conflicts with current main')
  if (obstacle) {
    output.write(`Retained Codex replay unavailable: ${obstacle}. Starting the actual Codex builder.\n`)
    return false
  }

  const applied = git(['apply', '--index', '-'], patch)
  if (applied.status !== 0)
    throw new Error(`Retained Codex patch application failed: ${applied.stderr.slice(-1000)}`)
  const committed = git(['-c', 'commit.gpgsign=false', 'commit', '-m', commitMessage(record)])
  if (committed.status !== 0)
    throw new Error(`Retained Codex replay commit failed: ${committed.stderr.slice(-1000)}`)
  if (!isClean()) throw new Error('Retained Codex replay left a dirty candidate')
  output.write(
    `Reapplied original Codex candidate ${commit} (tree ${tree}, requested model ${model}, run ${runId}) to captured main ${base}. NO NEW MODEL CALL. Fresh trusted verification and independent Claude review are still required.\n`,
  )
  return true
}

function readPatch(cwd: string, { bytes, sha256 }: ReplayRecord): Buffer {
  if (!lstatSync(join(cwd, '.nuvro')).isDirectory()) throw new Error('Invalid retained patch directory')
  const file = openSync(
    join(cwd, RETRY_PATCH),
    constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK,
  )
  try {
    const found = fstatSync(file)
    if (!found.isFile() || found.size !== bytes || bytes > REPLAY_CAP)
      throw new Error('Retained patch size/type changed')
    const patch = readFileSync(file)
    if (createHash('sha256').update(patch).digest('hex') !== sha256)
      throw new Error('Retained patch digest changed; refusing replay and model execution')
    return patch
  } finally {
    closeSync(file)
  }
}

function loginObstacle({ CODEX_HOME }: NodeJS.ProcessEnv): string {
  try {
    const login = CODEX_HOME ? lstatSync(join(CODEX_HOME, 'auth.json'), { throwIfNoEntry: false }) : undefined
    return login?.isFile() && login.size > 0 ? '' : 'existing Codex login is missing'
  } catch {
    return 'existing Codex login is unavailable'
  }
}

function committer({ TARQUEN_REPLAY_EMAIL }: NodeJS.ProcessEnv) {
  const [name, email] = ['Nuvro native coordinator', TARQUEN_REPLAY_EMAIL || 'native-coordinator@localhost']
  return {
    GIT_AUTHOR_NAME: name,
    GIT_AUTHOR_EMAIL: email,
    GIT_COMMITTER_NAME: name,
    GIT_COMMITTER_EMAIL: email,
  }
}

const commitMessage = ({ commit, model, tree, runId }: ReplayRecord) =>
  [
    `Reapply Codex candidate ${commit}`,
    '',
    'Original engine: codex',
    `Requested model: ${model}`,
    `Original tree: ${tree}`,
    `Original native run: ${runId}`,
    'No new model call. Fresh independent verification and review required.',
  ].join('\n')

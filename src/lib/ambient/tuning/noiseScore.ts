/** Grades the listener without any taps: a script beside it replays its saved logs through its own drop rules. */
import { access, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { finiteNumber } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { createChildren } from '../service/children'

const REPLAY_TIMEOUT_MS = 60_000
const LONGEST_OUTPUT = 4 * 1024 * 1024

export interface AmbientNoiseScore {
  sessions: number
  heard: number
  kept: number
  /** Noise among the kept lines. */
  noiseLines: number
  noiseShare: number | null
  strictNoiseShare: number | null
  realHeard: number
  realKept: number
  realSpeechKept: number | null
  perSession?: unknown
}

export type NoiseScorer = (options?: {
  wakeWords?: readonly string[]
  listener?: string
  perSession?: boolean
  /** Cancels the scoring. */
  signal?: AbortSignal
}) => Promise<AmbientNoiseScore>

export interface NoiseScoreNeeds {
  script: string
  /** The folders that hold the logs. */
  roots: readonly string[]
  env: NodeJS.ProcessEnv
  uvBin?: string
  /** Tried when `uv` fails. If empty, nothing else is tried. */
  python?: string
}

export interface ApplicationNoiseScoreNeeds extends Pick<NoiseScoreNeeds, 'roots' | 'env'> {
  listenerScript(): string | Promise<string>
  /**
   * For a packaged application, which never tries Python: on a Mac without developer tools, that opens an installer.
   */
  findUv?(): Promise<string | null | undefined>
}

export const applicationNoiseScore =
  ({ listenerScript, findUv, roots, env }: ApplicationNoiseScoreNeeds): NoiseScorer =>
  async options => {
    // For people who never listen, a start runs no process and fetches no Python.
    if (!(await Promise.all(roots.map(hasFolders))).includes(true)) return parseScore('{}')
    const uvBin = findUv ? await findUv() : 'uv'
    if (!uvBin) throw new Error('uv is not installed')
    const script = join(dirname(await listenerScript()), 'noise_replay.py')
    // Checked first: uv would fetch a Python before noticing that the script is missing.
    await access(script)
    return createAmbientNoiseScore({ script, roots, env, uvBin, ...(findUv && { python: '' }) })(options)
  }

export function createAmbientNoiseScore(needs: NoiseScoreNeeds): NoiseScorer {
  const { script, roots, env, uvBin = 'uv', python = 'python3' } = needs

  async function attempt(command: string, args: string[], signal?: AbortSignal): Promise<AmbientNoiseScore> {
    signal?.throwIfAborted()
    const output = await createChildren(env).runCapture(command, args, {
      timeoutMs: REPLAY_TIMEOUT_MS,
      maxOutput: LONGEST_OUTPUT + 1,
      isTied: true,
      onChild: child => signal?.addEventListener('abort', () => child.kill()),
    })
    if (output.length > LONGEST_OUTPUT) throw new Error('noise replay printed too much')
    return parseScore(output)
  }

  return async ({ wakeWords = [], listener, perSession, signal } = {}) => {
    if (!script) throw new Error('noise replay script is not configured')
    const args = [
      script,
      ...(listener ? ['--listener', listener] : []),
      ...(wakeWords.length > 0 ? ['--wake-words', wakeWords.join(',')] : []),
      ...(perSession ? ['--per-session'] : []),
      ...roots,
    ]
    const throughUv = attempt(uvBin, ['run', '--python', '3.12', ...args], signal)
    return python ? throughUv.catch(() => attempt(python, args, signal)) : throughUv
  }
}

export function parseScore(output: string): AmbientNoiseScore {
  const score = jsonOf(output.trim().split('\n').at(-1)!)
  if (!isRecord(score)) throw new Error('noise replay printed no score')
  return {
    sessions: countOf(score.sessions),
    heard: countOf(score.heard),
    kept: countOf(score.kept),
    noiseLines: countOf(score.noise),
    noiseShare: shareOf(score.noiseShare),
    strictNoiseShare: shareOf(score.strictNoiseShare),
    realHeard: countOf(score.realHeard),
    realKept: countOf(score.realKept),
    realSpeechKept: shareOf(score.realSpeechKept),
    ...(score.perSession !== undefined && { perSession: score.perSession }),
  }
}

const hasFolders = (root: string) =>
  readdir(root, { withFileTypes: true }).then(
    entries => entries.some(entry => !entry.isFile()),
    () => false,
  )

const countOf = (value: unknown) => Math.trunc(finiteNumber(value) ?? 0)

function shareOf(value: unknown): number | null {
  const share = finiteNumber(value)
  return share === null ? null : Math.round(share * 1000) / 1000
}

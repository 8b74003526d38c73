/**
 * Asks whether a heard line was meant for the application, and what kind of request it is. Throws every failure and
 * never retries: without a verdict, only wake words act.
 */
import { recordOf } from '../../base/json/fields'
import { askDecisions } from './decisions'
import { classifyAmbientIntent, contextLines } from './intent'
import { type JudgeResult, normalizeJudgeResult } from './judgeResult'
import { NUVRO_WORDING_IDS } from './wordings'

const BACK_OFF_MS = 300_000
/** Not signed in, not allowed, or not deployed: the next line would fare no better. */
const UNAVAILABLE = [401, 403, 404, 405]

export type JudgeBackend = 'nuvro' | 'openrouter' | 'off'

export interface JudgeInput {
  line: string
  previous_lines?: readonly string[]
  screen?: { app?: string; tab_title?: string; title?: string; url?: string } | null
  wordingId?: string
  /** Only the decisions service takes this text. */
  wordingText?: string
}

export interface AmbientJudge {
  backend: JudgeBackend
  enabled: boolean
  supportsWording: boolean
  judge(input: JudgeInput): Promise<JudgeResult>
}

export interface AmbientJudgeNeeds {
  env: NodeJS.ProcessEnv
  /** The signed-in call of the backend's route. */
  fetchNuvro?(body: object, timeoutMs: number): Promise<unknown>
  activeWordingId?(): string | Promise<string>
  backend?: JudgeBackend
  timeoutMs?: number
  now?: () => number
}

export function createAmbientJudge(needs: AmbientJudgeNeeds): AmbientJudge {
  const { env, fetchNuvro, activeWordingId, timeoutMs = 2500, now = Date.now } = needs
  const { backend = resolveJudgeBackend(env, !!fetchNuvro) } = needs
  let backOffEndMs = 0

  async function askRoute(input: JudgeInput): Promise<unknown> {
    if (!fetchNuvro) throw new Error('Nuvro judge endpoint is not wired')
    if (now() < backOffEndMs) throw new Error('Nuvro judge endpoint unavailable (backing off)')
    try {
      return await fetchNuvro(routeBody(input), timeoutMs)
    } catch (error) {
      const { status, statusCode } = recordOf(error)
      if (UNAVAILABLE.includes(Number(status ?? statusCode))) backOffEndMs = now() + BACK_OFF_MS
      throw error
    }
  }

  async function judge(input: JudgeInput): Promise<JudgeResult> {
    const heard = { line: input.line.trim(), previous_lines: contextLines(input.previous_lines) }
    if (!heard.line) throw new Error('judge needs a line')
    const intent = classifyAmbientIntent(heard)
    if (intent.captureOnly)
      return { ...normalizeJudgeResult({ to_me: 0, model: 'ambient-intent-guard' }, 'local', 0), intent }
    if (backend === 'off') throw new Error('ambient judge is off')
    const asked = {
      ...input,
      ...heard,
      wordingId: input.wordingId || (await activeWordingId?.()) || 'current',
    }
    const startMs = now()
    const answer = await (backend === 'nuvro' ? askRoute(asked) : askDecisions(asked, env, timeoutMs))
    return normalizeJudgeResult(answer, backend, now() - startMs)
  }

  return { backend, enabled: backend !== 'off', supportsWording: backend !== 'off', judge }
}

export function resolveJudgeBackend(env: NodeJS.ProcessEnv, hasNuvro: boolean): JudgeBackend {
  const wanted = env.AMBIENT_JUDGE?.trim().toLowerCase() ?? ''
  if (['off', 'none', 'disabled', '0', 'false'].includes(wanted)) return 'off'
  if (wanted !== 'nuvro' && env.OPENROUTER_API_KEY) return 'openrouter'
  return wanted !== 'openrouter' && hasNuvro ? 'nuvro' : 'off'
}

/** The route refuses unknown fields. */
const routeBody = ({ line, previous_lines, screen, wordingId = '' }: JudgeInput) => ({
  line,
  previous_lines,
  ...(screen?.app && {
    screen: { app: screen.app, title: screen.tab_title || screen.title || '', url: screen.url ?? '' },
  }),
  ...(NUVRO_WORDING_IDS.includes(wordingId) && { wording_id: wordingId }),
})

/** One run of the operate script for a handoff. It shows as a card in the receiver's desk. */
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { type MemberRun, newMemberRunId } from '../loops/activeRuns'
import { AROUND_ENGINE_SECONDS, type Worker } from '../loops/worker'
import type { StartTick } from '../operate/startTick'
import type { MemberRunOutcome } from '../runChat/outcome'
import type { Asker } from './asker'
import { type HandoffEngine, type HandoffRecord, handoffPath } from './handoffRecord'

const WALL_SECONDS = 1800

export interface Handoff {
  asker: Asker
  record: HandoffRecord
  /** Holds the receiver until the handoff has settled, whatever runs it takes. */
  memberRun: MemberRun
}

export interface HandoffRun {
  child: Worker
  engine: HandoffEngine | null
  failureLines: string[]
  /** Set when the process has ended. */
  exit?: { code: number | null; signal: string | null }
  /** Never rejects. */
  ended: Promise<{ payload: Fields; outcome: MemberRunOutcome | null }>
}

export interface HandoffRunNeeds {
  startTick: StartTick
  /** The path of the cloud engine's runner, or empty. */
  findQv: () => Promise<string>
}

export async function launchHandoffRun(
  { startTick, findQv }: HandoffRunNeeds,
  { asker: { root }, record, memberRun }: Handoff,
  engine: HandoffEngine | null,
): Promise<HandoffRun> {
  const { id, from, to, ask } = record
  // A second run gets a card of its own.
  if (memberRun.child) memberRun.runId = newMemberRunId('handoff', to)
  const start = await startTick(memberRun, {}, async () => {
    const qv = engine?.agent === 'nuvro' && (await findQv())
    const args = [
      ...['--execute', '--confirm-autonomy-policy', '--max-wall', String(WALL_SECONDS)],
      ...['--handoff-file', handoffPath(root, id)],
      ...(engine ? ['--agent', engine.agent] : []),
      ...(engine?.model ? ['--model', engine.model] : []),
      ...(qv ? ['--qv-bin', qv] : []),
    ]
    const longestSeconds = WALL_SECONDS + AROUND_ENGINE_SECONDS
    return { args, longestSeconds, goal: `${from}'s handoff: ${ask}` }
  })
  if (!start.ok) throw Object.assign(new Error(start.error), { code: start.code })
  const run: HandoffRun = {
    child: start.child,
    engine,
    failureLines: [],
    ended: start.ended.then(({ code, signal, errorLines, receipt, outcome }) => {
      Object.assign(run, { exit: { code, signal }, failureLines: errorLines })
      return { payload: receipt ?? {}, outcome }
    }),
  }
  return run
}

/** All that a run said of why it failed. */
export function failureTextOf({ failureLines }: HandoffRun, payload: Fields): string {
  const { output, error } = recordOf(payload.agent)
  return [...failureLines, textOf(output), textOf(error)].filter(Boolean).join('\n')
}

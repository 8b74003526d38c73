/** One run of the operate script for a handoff. It shows as a card in the receiver's desk. */
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { parseTrailingJsonObject } from '../../base/json/trailingJson'
import { readWorkerLines } from '../../base/process/readWorkerLines'
import { keepNewest } from '../../base/process/runProcessCapture'
import { isMemberOperateProgress, memberOperateProgressFromLine } from '../../memberRuns/memberRuns'
import { type MemberRun, newMemberRunId } from '../loops/activeRuns'
import { AROUND_ENGINE_SECONDS, type Worker } from '../loops/worker'
import type { OperateScript } from '../operate/operateScript'
import type { MemberRunChat } from '../runChat/controller'
import type { MemberRunOutcome } from '../runChat/outcome'
import type { StartWork } from '../startWork'
import type { Asker } from './asker'
import { type HandoffEngine, type HandoffRecord, handoffPath } from './handoffRecord'

const WALL_SECONDS = 1800
const STDOUT_KEPT = 1_000_000
const FAILURE_LINES_KEPT = 80

export interface Handoff {
  asker: Asker
  script: string
  record: HandoffRecord
  /** Holds the receiver until the handoff has settled, whatever runs it takes. */
  place: MemberRun
}

export interface HandoffRun {
  child: Worker
  engine: HandoffEngine | null
  failureLines: string[]
  /** Set when the process has closed, before its card is written. */
  exit?: { code: number | null; signal: string | null }
  /** Never rejects. */
  ended: Promise<{ payload: Fields; outcome: MemberRunOutcome | null }>
}

export interface HandoffRunNeeds {
  startWork: StartWork
  operateScript: OperateScript
  /** The path of the cloud engine's runner, or empty. */
  findQv: () => Promise<string>
  chat: Pick<MemberRunChat, 'runStarted' | 'runProgress' | 'runError' | 'runClosed'>
}

/** Rejects when the process doesn't start. */
export async function launchHandoffRun(
  { startWork, operateScript, findQv, chat }: HandoffRunNeeds,
  { asker: { root }, script, record, place }: Handoff,
  engine: HandoffEngine | null,
): Promise<HandoffRun> {
  const { id, from, to, ask } = record
  // A second run gets a card of its own.
  if (place.child) place.runId = newMemberRunId('handoff', to)
  const { runId } = place
  const start = await startWork(place, {}, async () => {
    const qv = engine?.agent === 'nuvro' && (await findQv())
    const args = [
      ...[to, '--json', '--execute', '--confirm-autonomy-policy', '--max-wall', String(WALL_SECONDS)],
      ...['--handoff-file', handoffPath(root, id)],
      ...(engine ? ['--agent', engine.agent] : []),
      ...(engine?.model ? ['--model', engine.model] : []),
      ...(qv ? ['--qv-bin', qv] : []),
    ]
    return operateScript.launch(script, args, WALL_SECONDS + AROUND_ENGINE_SECONDS)
  })
  if (!start.ok) throw new Error(start.error)
  const { child } = start
  chat.runStarted({ root, slug: to, runId, goal: `${from}'s handoff: ${ask}` })

  function noteFailure(line: string): void {
    run.failureLines = [...run.failureLines, line].slice(-FAILURE_LINES_KEPT)
    chat.runError(runId, line)
  }

  const stdout = keepNewest(child.stdout, STDOUT_KEPT)
  readWorkerLines(child.stderr, line => {
    if (!isMemberOperateProgress(line)) return noteFailure(line)
    chat.runProgress(runId, memberOperateProgressFromLine(line))
  })
  child.on('error', ({ message }) => noteFailure(message))

  const ended: HandoffRun['ended'] = new Promise(resolve => {
    child.on('close', async (code, signal) => {
      run.exit = { code, signal }
      const receipt = parseTrailingJsonObject(stdout())
      const outcome = await chat.runClosed(runId, { code, signal, receipt }).catch(() => null)
      resolve({ payload: receipt ?? {}, outcome })
    })
  })
  const run: HandoffRun = { child, engine, failureLines: [], ended }
  return run
}

/** All that a run said of why it failed. */
export function failureTextOf({ failureLines }: HandoffRun, payload: Fields): string {
  const { output, error } = recordOf(payload.agent)
  return [...failureLines, textOf(output), textOf(error)].filter(Boolean).join('\n')
}

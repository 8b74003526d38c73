/** Refreshes the gate repeatedly, up to a limit, until a person may be asked. */
import { setTimeout as pause } from 'node:timers/promises'
import { listOf, recordOf } from '../../base/json/fields'
import { STATUS_COMMAND, WAIT_STABLE_COMMAND } from '../commands'
import { summarize, text, texts } from '../receipts/summaryFields'
import {
  type ChildAnswer,
  checkChildReceipt,
  fixtureChild,
  isSound,
  receiptFileFields,
  takeAsPrinted,
} from './frame/childAnswer'
import { APPROVES_NOTHING, AWAITS_A_HUMAN, CHANGES_NOTHING } from './frame/guardrails'
import { flagsWhere, outputStart } from './frame/programs'
import { readFixture } from './frame/receiptFiles'
import { EXIT, type Step, type StepRun } from './frame/step'

const GATE_TIMEOUT_MS = 180_000

const PRESENT_PACKET = {
  label: 'Present human approval packet',
  command: STATUS_COMMAND,
  reason: 'Gate is askable; refresh status immediately before asking the human.',
}
const KEEP_WAITING = {
  label: 'Continue read-only gate wait',
  command: WAIT_STABLE_COMMAND,
  reason: 'Gate did not reach an askable state within the bounded attempt limit.',
}

const READY = { status: 'ready-for-human-decision', exitStatus: EXIT.ready }
const HELD = { status: 'hold-for-refresh', exitStatus: EXIT.held }
const FAILED = { status: 'failed-to-refresh', exitStatus: EXIT.failed }

export const waitStableStep: Step = {
  kind: 'wait-stable',
  usage: [
    '[--attempts 3] [--interval-ms 30000] [--dry-run]',
    'Runs the read-only feedback gate refresh until it becomes askable or the',
    'bounded attempt limit is reached. This never merges PRs, deploys, runs',
    'live canaries, or mutates feedback.',
  ],
  valueOptions: ['--attempts', '--interval-ms', '--out', '--fixture'],
  noWriteFlags: ['--no-write', '--dry-run'],

  async work(run) {
    const attemptsRequested = run.given.count('--attempts', 3)
    const intervalMs = run.given.pauseMs('--interval-ms', 30_000)
    const isDry = run.given.has('--dry-run')
    const fixture = run.given.path('--fixture')
    const packets = fixture ? fixturePackets(await readFixture(fixture)) : null

    const attempts: ReturnType<typeof summarizeAttempt>[] = []
    let outcome: { status: string; exitStatus: number } = HELD
    for (let number = 1; number <= attemptsRequested && outcome === HELD; number++) {
      if (number > 1) await pause(intervalMs, undefined, { signal: run.catchStop() })
      const attempt = summarizeAttempt(
        number,
        packets ? fixtureGate(packets, number) : await runGate(run, isDry),
      )
      attempts.push(attempt)
      if (!attempt.ok) outcome = FAILED
      else if (attempt.safeToAskHumanApproval) outcome = READY
    }

    return {
      exitStatus: outcome.exitStatus,
      receipt: head => ({
        ...head,
        mode: fixture ? 'fixture' : isDry ? 'dry-run' : 'write-receipt',
        ...AWAITS_A_HUMAN,
        status: outcome.status,
        attemptsRequested,
        attemptsRun: attempts.length,
        intervalMs,
        safeToAskHumanApproval: outcome === READY,
        safeToAct: false,
        latest: attempts.at(-1) ?? null,
        attempts,
        nextSafeCommand: outcome === READY ? PRESENT_PACKET : KEEP_WAITING,
        guardrails: ['read-only wait loop only', ...CHANGES_NOTHING, APPROVES_NOTHING],
      }),
    }
  },
}

async function runGate(run: StepRun, isDry: boolean): Promise<ChildAnswer> {
  const args = ['--require-ready', ...flagsWhere({ '--dry-run': isDry })]
  const child = await run.child('gate-refresh', args, GATE_TIMEOUT_MS)
  return isDry ? takeAsPrinted(child) : checkChildReceipt(run.root, 'gate refresh', 'gate-refresh', child)
}

const fixturePackets = (fixture: unknown): unknown[] =>
  listOf([fixture, recordOf(fixture).attempts, recordOf(fixture).packets].find(Array.isArray))

/** The last packet is also used for all later attempts. */
function fixtureGate(packets: unknown[], attempt: number): ChildAnswer {
  const name = 'feedback-batch-gate-refresh --require-ready'
  const packet = packets[attempt - 1] ?? packets.at(-1)
  if (!packet)
    return takeAsPrinted({ ...fixtureChild(name, EXIT.failed, null), stdout: 'missing fixture packet' })
  const isAskable = recordOf(recordOf(packet).latest).safeToAskHumanApproval
  return takeAsPrinted(fixtureChild(name, isAskable ? EXIT.ready : EXIT.held, packet))
}

function summarizeAttempt(attempt: number, gate: ChildAnswer) {
  const { command, status, packet, printed, stdout, stderr } = gate
  const latest = recordOf(packet?.latest)
  return {
    attempt,
    command,
    status,
    ok: isSound(gate),
    gateStatus: text(packet?.status),
    ...receiptFileFields(gate),
    ...summarize(texts('preflightReceipt', 'stabilityReceipt', 'handoffReceipt', 'topBlocker'), latest),
    safeToAskHumanApproval: gate.receiptFileVerified && Boolean(latest.safeToAskHumanApproval),
    safeToAct: false,
    ...(stderr && { stderr }),
    ...(!printed && { stdout: outputStart(stdout) }),
  }
}

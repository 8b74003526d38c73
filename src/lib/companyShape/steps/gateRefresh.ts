/** Renews the batch's proof in one run: preflight, stability and approval handoff, each as a separate process. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { text } from '../receipts/summaryFields'
import {
  type ChildAnswer,
  checkChildReceipt,
  fixtureChild,
  isSound,
  receiptFileFields,
  takeAsPrinted,
} from './frame/childAnswer'
import { AWAITS_A_HUMAN, CHANGES_NOTHING } from './frame/guardrails'
import { flagsWhere, outputStart } from './frame/programs'
import { readRecord } from './frame/receiptFiles'
import { EXIT, type Step } from './frame/step'

const CHILD_TIMEOUT_MS = 120_000

export const gateRefreshStep: Step = {
  kind: 'gate-refresh',
  usage: [
    '[--dry-run] [--require-ready] [--fixture path]',
    'Runs the read-only preflight, stability probe and approval handoff, and says whether a human may be asked now.',
  ],
  valueOptions: ['--fixture'],
  noWriteFlags: ['--dry-run'],

  async work(run) {
    const isDry = !run.isWriting
    const requireReady = run.given.has('--require-ready')
    const fixture = await readRecord(run.given.path('--fixture'))
    const steps: ReturnType<typeof stepRecord>[] = []

    async function runJsonStep(label: string, kind: string, flags: Record<string, boolean>): Promise<Fields> {
      const answer = fixture?.[label]
        ? fixtureAnswer(label, fixture[label])
        : await runChild(label, kind, flags)
      steps.push(stepRecord(label, answer))
      return answer.packet ?? {}
    }

    async function runChild(label: string, kind: string, flags: Record<string, boolean>) {
      const child = await run.child(kind, flagsWhere(flags), CHILD_TIMEOUT_MS)
      return isDry ? takeAsPrinted(child) : checkChildReceipt(run.root, label, kind, child)
    }

    const preflight = await runJsonStep('preflight', 'preflight', { '--no-write': isDry })
    const stability = await runJsonStep('stability', 'stability', { '--no-write': isDry })
    const handoff = await runJsonStep('handoff', 'approval-handoff', {
      '--dry-run': isDry,
      '--require-ready': requireReady,
    })

    const hasFailed = steps.some(({ ok }) => !ok)
    const isAskable = Boolean(recordOf(handoff.approvalFreshness).safeToAskHumanApproval)
    const state = text(handoff.state) ?? (isAskable ? 'ready-for-human-decision' : 'hold-for-refresh')
    return {
      exitStatus: hasFailed ? EXIT.failed : requireReady && !isAskable ? EXIT.held : EXIT.ready,
      receipt: head => ({
        ...head,
        mode: isDry ? 'dry-run' : 'write-receipt',
        ...AWAITS_A_HUMAN,
        status: hasFailed ? 'failed-to-refresh' : state,
        requireReady,
        steps,
        latest: {
          preflightReceipt: text(preflight.receiptPath),
          stabilityReceipt: text(stability.receiptPath),
          handoffReceipt: text(handoff.receiptPath),
          handoffState: text(handoff.state),
          topBlocker: text(recordOf(handoff.sourceStatus).topBlocker),
          safeToAskHumanApproval: isAskable,
          safeToAct: false,
          nextHumanAsk: text(handoff.nextHumanAsk),
        },
        guardrails: [
          ...new Set([...listOf(handoff.guardrails), 'read-only refresh only', ...CHANGES_NOTHING]),
        ],
      }),
    }
  },
}

/** The entry is the packet itself, or contains it. */
function fixtureAnswer(label: string, entry: unknown): ChildAnswer {
  const { packet, exitStatus } = recordOf(entry)
  const status = Number.isInteger(exitStatus) ? Number(exitStatus) : EXIT.ready
  return takeAsPrinted(fixtureChild(label, status, isRecord(packet) ? packet : entry))
}

function stepRecord(label: string, answer: ChildAnswer) {
  const { command, status, stdout, stderr, printed } = answer
  const packet = answer.packet ?? {}
  return {
    label,
    command,
    status,
    ok: isSound(answer),
    ...receiptFileFields(answer),
    state: text(packet.state) ?? text(packet.status),
    preflightClean: packet.preflightClean ?? null,
    blockers: listOf(packet.blockers),
    ...(stderr && { stderr }),
    ...(!printed && { stdout: outputStart(stdout) }),
  }
}

/** The four steps that a refresh of the lanes runs. A step's packet in the fixture replaces its run. */
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { type ChildAnswer, checkChildReceipt, fixtureChild, takeAsPrinted } from '../frame/childAnswer'
import { flagsWhere } from '../frame/programs'
import { areReportsOff } from '../frame/settings'
import { EXIT, type StepRun } from '../frame/step'
import { integrationExitStatus } from '../laneIntegration/trial'

export type Children = ReturnType<typeof createChildren>

export const POST_GATE = 'post-integration gate refresh'

const [LONG_MS, SHORT_MS] = [900_000, 240_000]

export function createChildren(run: StepRun, fixture: Fields | null) {
  const dryRun = flagsWhere({ '--dry-run': !run.isWriting })
  const noWrite = flagsWhere({ '--no-write': !run.isWriting })

  async function runNode(
    label: string,
    kind: string,
    args: string[],
    timeoutMs: number,
  ): Promise<ChildAnswer> {
    const child = await run.child(kind, args, timeoutMs, { showsErrors: true })
    return fixture || !run.isWriting ? takeAsPrinted(child) : checkChildReceipt(run.root, label, kind, child)
  }

  return {
    async waitStable() {
      run.progress('waiting for a stable preflight target')
      const attempts = run.given.runningCount('--attempts', 3)
      const intervalMs = run.given.pauseMs('--interval-ms', 30_000)
      const args = ['--attempts', `${attempts}`, '--interval-ms', `${intervalMs}`, ...dryRun]
      return (
        standIn('wait-stable', fixture?.waitStable, readyOrHeld) ??
        runNode('wait-stable', 'wait-stable', args, LONG_MS)
      )
    },

    async runLaneIntegration(laneId: string, preflightReceipt: string) {
      run.progress(`refreshing local integration proof for ${laneId}`)
      const noReport = flagsWhere({ '--no-report': areReportsOff(run) })
      const args = ['--lane', laneId, '--preflight-receipt', preflightReceipt, ...noWrite, ...noReport]
      const packet = recordOf(fixture?.laneIntegrations)[laneId]
      return (
        standIn(`lane-integration --lane ${laneId}`, packet, integrationExitStatus) ??
        runNode(`lane ${laneId} integration`, 'lane-integration', args, LONG_MS)
      )
    },

    async gateRefresh() {
      run.progress('running post-integration gate refresh')
      return (
        standIn('gate-refresh --require-ready', fixture?.postGate, readyOrHeld) ??
        runNode(POST_GATE, 'gate-refresh', ['--require-ready', ...dryRun], SHORT_MS)
      )
    },

    async runLanePacket(laneId: string) {
      run.progress(`writing lane packet for ${laneId}`)
      return (
        standIn(`lane-packet --lane ${laneId}`, recordOf(fixture?.lanePackets)[laneId], () => EXIT.ready) ??
        runNode(`lane ${laneId} packet`, 'lane-packet', ['--lane', laneId, ...noWrite], SHORT_MS)
      )
    },
  }
}

function standIn(
  step: string,
  packet: unknown,
  exitStatusOf: (status: string) => number,
): ChildAnswer | null {
  if (!packet) return null
  const exitStatus = exitStatusOf(textOf(recordOf(packet).status))
  return takeAsPrinted(fixtureChild(`feedback-batch-${step}`, exitStatus, packet))
}

const readyOrHeld = (status: string) => (status === 'ready-for-human-decision' ? EXIT.ready : EXIT.held)

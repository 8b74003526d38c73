/** What the loop's requests answer in the application's self-test, which runs no pass. */
import type { LoopFiles } from './loopFiles'
import { type LoopRequest, modeOf, numberBetween } from './loopRequest'

export async function smokeTeamHubLoopRunnerResult(root: string, request: LoopRequest, files: LoopFiles) {
  const summary = summaryOf(request)
  const actions = numbersUpTo(summary.selectedCount).map(lane => ({
    ...(lane === 1
      ? {
          kind: 'commander_supervisor_next_goal',
          title: 'Commander next goal after smoke proof',
          commandText: 'choose the next finite goal after smoke proof',
        }
      : {
          kind: 'loop_tick',
          title: `Smoke parallel lane ${lane}`,
          commandText: `run smoke parallel lane ${lane}`,
        }),
    executionId: `smoke-loop-${lane}`,
    executed: Boolean(request.execute),
  }))
  const result = { ...summary, mode: modeOf(request), actions }
  const receipt = { ...result, projectPath: root, skipped: [] }
  return { ...result, receiptPath: await files.leaveReceipt(root, 'team-hub-loop-runner', receipt) }
}

export async function smokeTeamHubLoopCadenceResult(root: string, request: LoopRequest, files: LoopFiles) {
  const ticks = numberBetween(request.ticks, 1, 10)
  const summary = summaryOf(request)
  const result = {
    ok: true,
    mode: modeOf(request),
    runnableCount: ticks * summary.runnableCount,
    executedCount: ticks * summary.executedCount,
  }
  const receiptPath = await files.leaveReceipt(root, 'team-hub-loop-cadence', {
    ...result,
    projectPath: root,
    ticksRequested: ticks,
    ticks: numbersUpTo(ticks).map(tick => ({ tick, summary })),
    intervalMinutes: numberBetween(request.intervalMinutes, 0, Infinity),
  })
  return { ...result, ticks, receiptPath }
}

function summaryOf({ limit, execute }: LoopRequest) {
  const lanes = numberBetween(limit, 1, 10)
  return { ok: true, runnableCount: lanes, selectedCount: lanes, executedCount: execute ? lanes : 0 }
}

const numbersUpTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

/** Holds a project's loop before its next tick, whoever runs it. Working members finish, and no others are woken. */
import { recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import { readJsonStrict } from '../../../projects/ownFiles'
import { teamHubLoopControlPath } from '../../hubLoop'
import { endMemberOperateBatch } from '../actions/memberBatch'
import { readRestingGoals } from '../runner/rests'
import type { DurationRuns } from './durationRuns'
import type { LoopFiles } from './loopFiles'

export type PauseSwitch = ReturnType<typeof createPauseSwitch>

export function createPauseSwitch(
  { save, leaveReceipt }: LoopFiles,
  letComeBack: DurationRuns['letComeBack'],
) {
  return {
    /** Leaves no receipt: an open hub asks every minute. */
    async status(root: string) {
      const [control, restingGoals] = await Promise.all([
        readTeamHubLoopControl(root),
        readRestingGoals(root),
      ])
      return { ok: true, action: 'status', ...control, restingGoals }
    },

    /** Fails when the switch can't be written. `source` is who asks, unless it is a window's own control. */
    async change(
      root: string,
      request: { action?: unknown; reason?: unknown; actor?: unknown },
      source?: string,
    ) {
      const action = trimmedTextOf(request.action)
      if (action !== 'pause' && action !== 'resume') throw new Error('action must be pause or resume')
      const before = await readTeamHubLoopControl(root)
      const paused = action === 'pause'
      const state = {
        paused,
        reason: paused ? trimmedTextOf(request.reason) || 'paused from Team' : '',
        updatedAt: new Date().toISOString(),
        updatedBy: trimmedTextOf(request.actor) || 'human',
      }
      await save(before.controlPath, state)
      if (paused) await endMemberOperateBatch(root)
      // Whoever resumes the loop also wants it if it was stopped since.
      else letComeBack(root)
      const after = { ...state, controlPath: before.controlPath }
      const receipt = { ok: true, action, projectPath: root, controlPath: after.controlPath, before, after }
      const receiptPath = await leaveReceipt(root, 'team-hub-loop-control', { ...receipt, source })
      return { ok: true, action, ...after, receiptPath }
    },
  }
}

/** An unreadable switch shows as not paused. */
export async function readTeamHubLoopControl(root: string) {
  const controlPath = teamHubLoopControlPath(root)
  const read = await readJsonStrict(controlPath)
  const { paused, reason, updatedAt, updatedBy } = recordOf(read.ok && read.json)
  return {
    paused: Boolean(paused),
    reason: textOf(reason),
    updatedAt: textOf(updatedAt) || null,
    updatedBy: textOf(updatedBy) || null,
    controlPath,
  }
}

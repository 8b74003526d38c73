/** What checks and runs leave in a member's row of the state file. Nothing is written for a member whose switch is off by then. */
import type { ProjectMemberAlwaysOnState } from '../../../types'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import type { EngineHold } from '../../members/brain/engineHolds'
import { type LoopsState, readProjectMemberLoopsState } from '../../members/loops/loopsState'
import { normalizeMemberAlwaysOnState } from '../../members/roster/alwaysOnState'
import { readProjectJson } from '../../projects/projectJson'
import { taskProjectionPath } from '../../tasks/projection/taskProjection'
import { taskEvidenceDigest, usefulWorkFingerprint } from './evidence'
import {
  applyKeepWorkingOutcome,
  effectiveKeepWorkingOutcome,
  type KeepWorkingOutcome,
  keepWorkingOutcome,
  keepWorkingStateOf,
} from './keepWorkingRecord'

type Row = ProjectMemberAlwaysOnState

export interface MemberRowsNeeds {
  updateProjectMemberLoopsState: LoopsState['updateProjectMemberLoopsState']
  now: () => number
}

export type MemberRows = ReturnType<typeof createMemberRows>

export const readMemberRow = async (root: string, slug: string): Promise<Row> =>
  normalizeMemberAlwaysOnState((await readProjectMemberLoopsState(root)).members[slug])

export function createMemberRows({ updateProjectMemberLoopsState, now }: MemberRowsNeeds) {
  const isoNow = () => new Date(now()).toISOString()

  const changeWhileOn = (root: string, slug: string, change: (row: Row) => Partial<Row>) =>
    updateProjectMemberLoopsState(root, state => {
      const row = normalizeMemberAlwaysOnState(state.members[slug])
      if (row.on) state.members[slug] = { ...row, ...change(row) }
      return state
    })

  /** The background runner steps aside as long as this stamp is fresh and this process lives. */
  const recordMemberAlwaysOnTick = (root: string, slug: string, result: { ok: boolean; error?: string }) =>
    changeWhileOn(root, slug, () => ({
      desktopSchedulerPid: process.pid,
      ...(result.ok
        ? { lastTickAt: isoNow(), lastError: null }
        : { lastError: (result.error || 'member loop tick failed').slice(0, 500) }),
    }))

  /** Answers what the run counted as; null when it didn't count. */
  async function recordMemberAlwaysOnOutcome(
    root: string,
    slug: string,
    receipt: Fields | null,
    steeringItems: readonly string[],
  ): Promise<KeepWorkingOutcome['kind'] | null> {
    const outcome = keepWorkingOutcome(receipt)
    if (!receipt || !outcome) return null
    const fingerprint = textOf(receipt.useful_fingerprint) || (await fingerprintOf(root, slug, receipt))
    const observedAt = textOf(receipt.finished_at) || isoNow()
    let effectiveKind: KeepWorkingOutcome['kind'] | null = null
    await changeWhileOn(root, slug, row => {
      const record = keepWorkingStateOf(row.keepWorking)
      effectiveKind = effectiveKeepWorkingOutcome(record, outcome, fingerprint).kind
      return {
        keepWorking: applyKeepWorkingOutcome(record, outcome, observedAt, { fingerprint, steeringItems }),
      }
    })
    return effectiveKind
  }

  /** The open requests count as seen: else each would lift the backoff, at every check. */
  const recordFailedStart = (root: string, slug: string, reason: string, steeringItems: readonly string[]) =>
    changeWhileOn(root, slug, row => ({
      keepWorking: applyKeepWorkingOutcome(
        keepWorkingStateOf(row.keepWorking),
        { kind: 'no_progress', reason, failed: true },
        isoNow(),
        { steeringItems },
      ),
    }))

  /** The background runner knows the member's engine only from here. */
  async function recordChoice(root: string, slug: string, choice: { agent: unknown; model: unknown }) {
    const { agent, model } = recordOf((await readMemberRow(root, slug)).continuousChoice)
    if (agent !== choice.agent || model !== choice.model)
      await changeWhileOn(root, slug, () => ({ continuousChoice: choice }))
  }

  const storeOff = (root: string, slug: string) => changeWhileOn(root, slug, () => ({ on: false }))

  /** Writes nothing where no switch is on. */
  async function storeAllOff(root: string): Promise<void> {
    const { members } = await readProjectMemberLoopsState(root)
    for (const [slug, row] of Object.entries(members)) if (row?.on === true) await storeOff(root, slug)
  }

  return {
    recordMemberAlwaysOnTick,
    recordMemberAlwaysOnOutcome,
    recordFailedStart,
    recordChoice,
    recordEngineLimit: (root: string, slug: string, engineLimit: EngineHold) =>
      changeWhileOn(root, slug, () => ({ engineLimit })),
    storeOff,
    storeAllOff,
  }
}

async function fingerprintOf(root: string, member: string, receipt: Fields): Promise<string> {
  const { tasks } = recordOf(await readProjectJson(root, taskProjectionPath(root)))
  const scope = { member, selectedTarget: receipt.selected_target, nextStep: receipt.next_step }
  return usefulWorkFingerprint({ receipt, taskDigest: taskEvidenceDigest(tasks, scope) })
}

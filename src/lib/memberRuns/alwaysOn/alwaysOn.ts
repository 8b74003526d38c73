/**
 * Keeps members working while the application runs: one timer for each member whose switch is on. What a timer's check
 * does stands in `checks.ts`. Timers are set when the switch goes on and whenever the team is listed, never at start-up.
 */
import type { MemberSpendStatus, ProjectMemberAlwaysOnState } from '../../../types'
import type { AlwaysOnTimer } from '../../application/requests/runs'
import { refuse } from '../../base/answers'
import { ignoreFailure } from '../../base/async/outcomes'
import { MINUTE_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { pathExistsAsync } from '../../base/files/fileProbes'
import { type Fields, finiteNumber, textOf } from '../../base/json/fields'
import { memberAlwaysOnKey, memberLoopSlug } from '../../members/identity'
import { LASTING } from '../../members/loops/activeRuns'
import { readProjectMemberLoopsState } from '../../members/loops/loopsState'
import { memberProfilePath } from '../../members/memberFiles'
import { resolveMemberAlwaysOnIntervalMinutes } from '../../members/roster/alwaysOnState'
import type { MemberRunChat } from '../../members/runChat/controller'
import type { FolderTrust } from '../../security/folderTrust/folderTrust'
import type { Page } from '../../security/pages'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import { damagedFileNote } from '../damagedFiles'
import type { BackgroundAgents } from '../launchAgent/backgroundAgents'
import { memberSpendStatus } from '../spend/spendLedger'
import { type ChecksNeeds, createChecks } from './checks'
import { createKeepWorkingRuns, type KeepWorkingRunsNeeds } from './keepWorkingRun'
import { createMemberRows, type MemberRowsNeeds, readMemberRow } from './memberRows'
import { createAlwaysOnTelemetry } from './runTelemetry'

export interface AlwaysOnNeeds
  extends KeepWorkingRunsNeeds,
    Pick<MemberRowsNeeds, 'updateProjectMemberLoopsState'>,
    Pick<ChecksNeeds, 'ensureAlwaysOnMemberMission' | 'postMemberNote'> {
  memberRunChat: MemberRunChat
  agents: BackgroundAgents
  folderTrust: Pick<FolderTrust, 'isTrusted' | 'mayRun'>
  logTelemetry: LogTelemetry
  now?: () => number
}

export type AlwaysOn = ReturnType<typeof createAlwaysOn>

export function createAlwaysOn(needs: AlwaysOnNeeds) {
  const { agents, folderTrust, memberRunChat, updateProjectMemberLoopsState, now = Date.now } = needs
  const { memberRuns, memberAlwaysOnTimers } = needs.runs

  const armedLoop = (root: string, slug: string) => memberAlwaysOnTimers.get(memberAlwaysOnKey(root, slug))
  const rows = createMemberRows({ updateProjectMemberLoopsState, now })
  const telemetry = createAlwaysOnTelemetry(needs.logTelemetry)
  const checks = createChecks({
    armedLoop,
    disarm: disarmMemberAlwaysOnLoop,
    workRuns: createKeepWorkingRuns(needs, { rows, telemetry, now }),
    rows,
    telemetry,
    ensureAlwaysOnMemberMission: needs.ensureAlwaysOnMemberMission,
    postMemberNote: needs.postMemberNote,
    postNextRun: memberRunChat.postNextRun,
    now,
  })

  /** A new loop checks at once. When that check rejects, so does this, and the timer runs all the same. */
  async function armMemberAlwaysOnLoop(root: string, slug: string, sender?: Page, minutes?: unknown) {
    const intervalMinutes = resolveMemberAlwaysOnIntervalMinutes(minutes, null)
    const before = armedLoop(root, slug)
    if (before?.intervalMinutes === intervalMinutes) {
      before.sender = sender ?? before.sender
      return
    }
    clearInterval(before?.timer)
    const intervalMs = intervalMinutes * MINUTE_MS
    const loop: AlwaysOnTimer = {
      root,
      slug,
      sender: sender ?? before?.sender,
      intervalMinutes,
      nextTickAt: now() + intervalMs,
      timer: setInterval(() => {
        loop.nextTickAt = now() + intervalMs
        // The row tells of a failure, and the next check tries again.
        void ignoreFailure(() => check(loop))
      }, intervalMs).unref(),
    }
    memberAlwaysOnTimers.set(memberAlwaysOnKey(root, slug), loop)
    if (!before) await memberRunChat.settleOrphans({ root, slug })
    await check(loop)
  }

  async function check({ root, slug, sender }: AlwaysOnTimer): Promise<void> {
    try {
      await checks.runMemberAlwaysOnTick({ root, slug, sender })
    } catch (error) {
      await ignoreFailure(() => rows.recordMemberAlwaysOnTick(root, slug, refuse(messageOf(error))))
      throw error
    }
  }

  function disarmMemberAlwaysOnLoop(root: string, slug: string): void {
    clearInterval(armedLoop(root, slug)?.timer)
    memberAlwaysOnTimers.delete(memberAlwaysOnKey(root, slug))
  }

  /**
   * Costs next to nothing for loops that are armed. One member's failure is told only after the others are armed. The
   * switches lie in the project, and may have come with it: then the person is asked, and the team shows meanwhile.
   */
  async function rearmProjectMemberAlwaysOnLoops(root: string, sender?: Page): Promise<void> {
    const members = await membersToArm(root)
    if (members.length === 0) return
    if (await folderTrust.isTrusted(root)) return armAll(root, members, sender)
    void ignoreFailure(async () => {
      if (await folderTrust.mayRun(root, sender)) await armAll(root, await membersToArm(root), sender)
    })
  }

  async function membersToArm(root: string): Promise<[slug: string, row: Fields][]> {
    const members: [string, Fields][] = []
    for (const [slug, row] of Object.entries((await readProjectMemberLoopsState(root)).members)) {
      if (row?.on !== true || !slug || memberLoopSlug(slug) !== slug) continue
      if (armedLoop(root, slug) || (await pathExistsAsync(memberProfilePath(root, slug))))
        members.push([slug, row])
    }
    return members
  }

  async function armAll(root: string, members: [string, Fields][], sender?: Page): Promise<void> {
    const failures: unknown[] = []
    for (const [slug, { intervalMinutes }] of members) {
      if (!armedLoop(root, slug)) void ignoreFailure(() => restoreAgent(root, slug, intervalMinutes))
      await armMemberAlwaysOnLoop(root, slug, sender, intervalMinutes).catch(error => failures.push(error))
    }
    if (failures.length > 0) throw failures[0]
  }

  /** An agent is bound to the project's path, so a moved project has none. */
  async function restoreAgent(root: string, slug: string, minutes: unknown): Promise<void> {
    const { agentSupported, agentInstalled } = await agents.agentStatus(root, slug)
    const intervalMinutes = resolveMemberAlwaysOnIntervalMinutes(minutes, null)
    if (agentSupported && !agentInstalled)
      await agents.syncMemberAlwaysOnAgent(root, slug, { on: true, intervalMinutes })
  }

  async function projectMemberAlwaysOnStatus(
    root: string,
    slug: string,
  ): Promise<ProjectMemberAlwaysOnState> {
    const [row, isTrusted, spend, agent] = await Promise.all([
      readMemberRow(root, slug),
      folderTrust.isTrusted(root),
      spendOf(root, slug).catch(() => null),
      agents.agentStatus(root, slug),
    ])
    const on = row.on && isTrusted
    const live = on ? memberRuns.find(root, slug, { kinds: LASTING }) : undefined
    // Older rows have these beside the record.
    const { noProgressCount, lastOutcomeKey, lastOutcomeAt, pausedReason } = row.keepWorking ?? {}
    return {
      ...row,
      ...agent,
      on,
      spend,
      running: live?.child !== undefined,
      workingSince: live?.child ? live.startedAt : null,
      noProgressCount: finiteNumber(noProgressCount) ?? row.noProgressCount,
      lastOutcomeKey: textOf(lastOutcomeKey) || row.lastOutcomeKey,
      lastOutcomeAt: textOf(lastOutcomeAt) || row.lastOutcomeAt,
      pausedReason: textOf(pausedReason) || row.pausedReason,
    }
  }

  async function spendOf(root: string, slug: string): Promise<MemberSpendStatus> {
    const spend = await memberSpendStatus(root, slug, now())
    return spend.ok ? spend : { ...spend, damage: await damagedFileNote(root, slug, spend.hold?.code) }
  }

  /** For a member who leaves. An agent that stayed would leave a receipt in the project at every interval, for good. */
  async function switchOff(root: string, slug: string): Promise<void> {
    disarmMemberAlwaysOnLoop(root, slug)
    await rows.storeOff(root, slug)
    if ((await agents.agentStatus(root, slug)).agentInstalled)
      await agents.syncMemberAlwaysOnAgent(root, slug, { on: false })
  }

  return {
    armMemberAlwaysOnLoop,
    disarmMemberAlwaysOnLoop,
    rearmProjectMemberAlwaysOnLoops,
    isMemberAlwaysOnArmed: (root: string, slug: string): boolean => armedLoop(root, slug) !== undefined,
    runMemberAlwaysOnTick: (root: string, slug: string, sender?: Page) =>
      checks.runMemberAlwaysOnTick({ root, slug, sender }),
    projectMemberAlwaysOnStatus,
    syncMemberAlwaysOnAgent: agents.syncMemberAlwaysOnAgent,
    switchOff,
    /** For a folder that nobody trusts yet, where no timer is set. */
    switchAllOff: rows.storeAllOff,
  }
}

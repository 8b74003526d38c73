/** A member's keep-working switch and its spend limit, as the person sets them. What follows from them is scheduled elsewhere. */
import type { ProjectMemberAlwaysOnState, Result } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { ignoreFailure } from '../../base/async/outcomes'
import type { Fields } from '../../base/json/fields'
import { readDailyCapUsd } from '../../memberRuns/dailyCap'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../../security/folderTrust/folderTrust'
import type { Page } from '../../security/pages'
import type { ContinuousChoice } from '../brain/memberEngines'
import { normalizeMemberAlwaysOnState, resolveMemberAlwaysOnIntervalMinutes } from '../roster/alwaysOnState'
import type { MemberRunChat } from '../runChat/controller'
import type { LoopProcess } from './loopProcess'
import type { LoopsState } from './loopsState'
import type { LoopsNeighbours } from './neighbours'
import { clearMemberStopRequest } from './stopRequest'

const NO_AMOUNT = 'Enter an amount, like 5.00.'

/** A member that is switched on again starts without the pauses of the time before. */
const FRESH_START = {
  keepWorking: null,
  noProgressCount: 0,
  lastOutcomeKey: null,
  lastOutcomeAt: null,
  pausedReason: null,
}

/** What is left out stays as it is. */
export interface SwitchSettings {
  intervalMinutes?: unknown
  dailyCapUsd?: unknown
  reservationUsd?: unknown
}

type SwitchAnswer = Result<{
  state?: ProjectMemberAlwaysOnState | null
  agent?: Result<{ note?: string }>
}>

export interface KeepWorkingSwitchNeeds {
  updateMemberRow: LoopsState['updateMemberRow']
  stopMemberLoopProcess: LoopProcess['stopMemberLoopProcess']
  memberContinuousChoice: (root: string, slug: string, alwaysOn: boolean) => Promise<ContinuousChoice>
  memberRunChat: Pick<MemberRunChat, 'activeRunFor' | 'markStoppedByPerson' | 'postNextRun'>
  trustForTeam: FolderTrust['trustForTeam']
  /** The signed-in person, as `accountOwner` names them. */
  whoIsIn: () => Promise<string>
  alwaysOn: LoopsNeighbours['alwaysOn']
}

export type KeepWorkingSwitch = ReturnType<typeof createKeepWorkingSwitch>

export function createKeepWorkingSwitch(needs: KeepWorkingSwitchNeeds) {
  const { updateMemberRow, stopMemberLoopProcess, memberRunChat, alwaysOn } = needs

  async function keepWorking(
    root: string,
    slug: string,
    settings: SwitchSettings,
    sender: Page,
  ): Promise<SwitchAnswer> {
    // Paid work must not begin without the limit that the person meant to set.
    if (readDailyCapUsd(settings.dailyCapUsd).invalid) return refuse(NO_AMOUNT)
    const continuousChoice = await needs.memberContinuousChoice(root, slug, true)
    if (!continuousChoice.ok) return continuousChoice

    if (!(await needs.trustForTeam(root, sender))) return refuse(TEAM_NOT_TRUSTED)
    const enabledBy = await needs.whoIsIn()
    const { members } = await updateMemberRow(root, slug, stored => ({
      ...withSettings(stored, settings),
      ...(stored.on !== true && { ...FRESH_START, enabledAt: new Date().toISOString() }),
      on: true,
      enabledBy,
      lastError: null,
      continuousChoice,
    }))
    const { intervalMinutes } = normalizeMemberAlwaysOnState(members[slug])
    clearMemberStopRequest(root, slug)
    await alwaysOn.armMemberAlwaysOnLoop(root, slug, sender, intervalMinutes)
    const agent = await answerOrRefuse(() =>
      alwaysOn.syncMemberAlwaysOnAgent(root, slug, { on: true, intervalMinutes }),
    )
    return { ok: true, state: await alwaysOn.projectMemberAlwaysOnStatus(root, slug), agent }
  }

  async function putToSleep(root: string, slug: string, settings: SwitchSettings): Promise<SwitchAnswer> {
    const { stored } = await storeOff(root, slug, row => ({
      ...withSettings(row, settings),
      continuousChoice: null,
    }))
    await tellOff(root, slug)
    const stopped = await stopMemberLoopProcess(root, slug)
    // A loop that isn't there needs no stop.
    const hasStopped = stopped.ok || stopped.code === 'not_found'
    if (hasStopped) await removeAgent(root, slug)
    const state = await alwaysOn.projectMemberAlwaysOnStatus(root, slug)
    return { ...(hasStopped ? stored : stopped), state }
  }

  /** Whatever the member does, it ends, and nothing wakes it again. */
  async function stopWork(root: string, slug: string, runId: string): Promise<Result> {
    const { stored, wasOn } = await storeOff(root, slug, normalizeMemberAlwaysOnState)
    if (wasOn) await tellOff(root, slug)
    await removeAgent(root, slug)
    const stopped = await stopMemberLoopProcess(root, slug, runId)
    return stopped.ok ? stored : stopped
  }

  /** A failure is answered, not thrown: the work must stop on a full disk too. */
  async function storeOff(root: string, slug: string, change: (row: Fields) => object) {
    let wasOn = true
    const stored = await answerOrRefuse(async () => {
      await updateMemberRow(root, slug, row => {
        wasOn = row.on === true
        return { ...change(row), on: false }
      })
      return { ok: true }
    })
    alwaysOn.disarmMemberAlwaysOnLoop(root, slug)
    // The card tells of the switch only when it was on.
    if (wasOn) memberRunChat.markStoppedByPerson(root, slug)
    return { stored, wasOn }
  }

  /** A run that is going says so on its own card. */
  async function tellOff(root: string, slug: string): Promise<void> {
    if (!memberRunChat.activeRunFor(root, slug)) await memberRunChat.postNextRun({ root, slug, off: true })
  }

  /** An agent that stays skips a member whose switch is off. */
  const removeAgent = (root: string, slug: string) =>
    ignoreFailure(() => alwaysOn.syncMemberAlwaysOnAgent(root, slug, { on: false }))

  async function setSpendLimit(root: string, slug: string, amount: unknown) {
    const { usd, invalid } = readDailyCapUsd(amount)
    if (invalid) return refuse(NO_AMOUNT)
    await updateMemberRow(root, slug, row => ({ ...row, dailyCapUsd: usd }))
    return { ok: true, dailyCapUsd: usd ?? null }
  }

  return { keepWorking, putToSleep, stopWork, setSpendLimit }
}

function withSettings(stored: Fields, settings: SwitchSettings): ProjectMemberAlwaysOnState {
  const row = normalizeMemberAlwaysOnState(stored)
  return {
    ...row,
    intervalMinutes: resolveMemberAlwaysOnIntervalMinutes(settings.intervalMinutes, row),
    dailyCapUsd: readDailyCapUsd(settings.dailyCapUsd).usd ?? row.dailyCapUsd,
    reservationUsd: readDailyCapUsd(settings.reservationUsd).usd ?? row.reservationUsd,
  }
}

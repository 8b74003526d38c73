/** The application's only player, as the windows see it: its card, its chats, the private check, and uninstalling. */
import { join } from 'node:path'
import type { HomePlayerStatus, LocalModelFit, Result } from '../../types'
import { tarquenDir } from '../application/dataFolder'
import type { Settings } from '../application/settings'
import { answerOrRefuse, refuse } from '../base/answers'
import { pathExistsAsync } from '../base/files/fileProbes'
import type { QueueFileOperation } from '../base/files/fileQueue'
import type { Machine } from '../base/machine'
import type { AgentPathEnv } from '../base/process/agentPathEnv'
import type { Chat } from '../chat/chat'
import { homePathOffline } from './helper/launchPlans'
import { createHomePlayer, type HomePlayer, type HomePlayerOptions } from './homePlayer'
import { HELPER_MISSING, HOME_PLAYER_BACKEND, HOME_PLAYER_NAME } from './identity'
import { buildSystemPrompt } from './knobs/systemPrompt'
import { createHomeMail, type HomeMailNeeds } from './mail/homeMail'
import { describeLocalModels, localHomeFit } from './setup/localModelCatalog'
import { modelCacheDir, modelCacheRoot } from './setup/modelCache'
import { takeSetupLock } from './setup/setupLock'
import { createUvRuntime } from './setup/uvRuntime'
import { createHomeLane, type HomeLaneNeeds } from './turn/homeLane'
import { createHomeTally } from './turn/homeTally'
import { createInstalledApps } from './turn/installedApps'
import { openOnMac } from './turn/openTarget'

const SETUP_RUNS = 'Wait for setup to finish before uninstalling'

export interface HomeTeammateNeeds
  extends Pick<HomeLaneNeeds, 'requests' | 'projectFolderOf' | 'logTelemetry'> {
  home: string
  machine: Machine
  agentPathEnv: AgentPathEnv
  scriptPath: string
  homeModel: Settings['homeModel']
  /** Where `uv` is downloaded from and stored. Without it, the person's own is used. */
  uvDownload?: Settings['uvArchive'] & { runtimeDir: string }
  mail: HomeMailNeeds
  chat: Pick<Chat, 'markTurnStart' | 'replyTo' | 'turnStartByRequest'>
  broadcastHomeStatus: (status: HomePlayerStatus) => void
  trashItem: (path: string) => Promise<void>
  queueFileOperation: QueueFileOperation
  /** Stops other helpers that run from the same installation. */
  stopOtherHelpers: () => Promise<void>
}

export type HomeTeammate = ReturnType<typeof createHomeTeammate>

export function createHomeTeammate(needs: HomeTeammateNeeds) {
  const { home, machine, agentPathEnv, scriptPath, homeModel, uvDownload, chat, logTelemetry } = needs
  const runtimeDir = join(tarquenDir(home), 'home-player')
  const mail = createHomeMail(needs.mail)
  const homeTally = createHomeTally(join(tarquenDir(home), 'home-player-jobs.json'), needs.queueFileOperation)
  const homeUv = uvDownload && createUvRuntime({ ...uvDownload, machine })
  let current: HomePlayer | undefined

  /** The options for any player that uses this installation. */
  const installed = (): HomePlayerOptions => ({
    machine,
    runtimeDir,
    scriptPath,
    model: homeModel.id,
    revision: homeModel.revision,
    env: agentPathEnv(),
  })

  function getHomePlayer(): HomePlayer {
    current ??= createHomePlayer({
      ...installed(),
      ensureUv: homeUv?.ensure,
      primeMessages: async () => [
        { role: 'system', content: buildSystemPrompt({ mail: await mail.readHomeMail() }) },
      ],
      onStatus(status) {
        const error = status.failed && current?.lastFailure()
        if (error) logTelemetry('home_player_setup_error', { reason: status.reason, error })
        getReadyToAnswer(status)
        void tell(status)
      },
    })
    return current
  }

  function getReadyToAnswer({ state }: HomePlayerStatus): void {
    if (state !== 'ready') return
    void getHomePlayer().prewarm()
    mail.startHomeMailRefresh()
  }

  const homeStatusWithJobs = async (status: HomePlayerStatus): Promise<HomePlayerStatus> => ({
    ...status,
    jobs: await homeTally.read(),
    offline: homePathOffline(getHomePlayer().launchPlans()),
  })

  const tell = async (status: HomePlayerStatus) => needs.broadcastHomeStatus(await homeStatusWithJobs(status))

  /** If the Mac fits, the same answer also reports what this installation lacks. */
  async function fitOfThisMac(): Promise<LocalModelFit> {
    const places = [runtimeDir, modelCacheRoot(agentPathEnv(), home)]
    const fit = { ...(await localHomeFit(machine, places)), models: describeLocalModels(homeModel) }
    if (!fit.compatible || (scriptPath && homeModel.revision)) return fit
    const reason = scriptPath
      ? { code: 'revision_unset', message: "No version of Olni's model is set for this installation." }
      : { code: 'helper_missing', message: HELPER_MISSING }
    return { ...fit, compatible: false, reasons: [reason] }
  }

  /** The person can restore it from the Trash. Other models in the cache stay. */
  async function moveToTrash(): Promise<Result> {
    const hasRuntime = await pathExistsAsync(runtimeDir)
    const release = hasRuntime ? await takeSetupLock(runtimeDir) : undefined
    if (release === null) return refuse(SETUP_RUNS)
    try {
      mail.stopHomeMailRefresh()
      await Promise.all([getHomePlayer().stopWarm(), needs.stopOtherHelpers()])
      for (const folder of [runtimeDir, modelCacheDir(homeModel.id, agentPathEnv())])
        if (await pathExistsAsync(folder)) await needs.trashItem(folder)
    } finally {
      // Showing the card may have warmed the helper again.
      void current?.stopWarm()
      current = undefined
      await release?.()
    }
    needs.broadcastHomeStatus(await getHomePlayer().status())
    return { ok: true }
  }

  return {
    installed,
    getHomePlayer,
    homeStatusWithJobs,
    fitOfThisMac,
    stopWarm: async () => current?.stopWarm(),

    startHomeChat: createHomeLane({
      getHomePlayer,
      chat,
      requests: needs.requests,
      projectFolderOf: needs.projectFolderOf,
      readHomeMail: mail.readHomeMail,
      opener: { listApps: createInstalledApps(home), openApp: target => openOnMac(machine, target) },
      logTelemetry,
      noteHomeJob() {
        homeTally.bump()
        void getHomePlayer().status().then(tell)
      },
    }),

    /** Warms the helper, as people who look at the card may soon ask something. */
    async status(): Promise<HomePlayerStatus> {
      const status = await getHomePlayer().status()
      getReadyToAnswer(status)
      return homeStatusWithJobs(status)
    },

    async sign(): Promise<HomePlayerStatus> {
      const { compatible, reasons } = await fitOfThisMac()
      if (compatible) return homeStatusWithJobs(await getHomePlayer().sign())
      const installBlocked = reasons.map(({ message }) => message).join(' ')
      return { ...(await homeStatusWithJobs(await getHomePlayer().status())), installBlocked }
    },

    cancel: async () => homeStatusWithJobs(await getHomePlayer().cancel()),

    /** Never logs the text itself. */
    async checkPrivate(text: string) {
      const { private: isPrivate, outcome, ms, warm, error } = await getHomePlayer().checkPrivate(text)
      const answer = { private: isPrivate, outcome, ms }
      if (outcome !== 'not-ready' && outcome !== 'empty')
        logTelemetry('home_private_check', { ...answer, warm, error })
      return answer
    },

    async uninstall(confirmation: unknown): Promise<Result> {
      if (confirmation !== HOME_PLAYER_NAME) return refuse('Type Olni to confirm uninstall')
      const { state, refreshing } = await getHomePlayer().status()
      if (state === 'downloading' || refreshing) return refuse(SETUP_RUNS)
      if ([...chat.turnStartByRequest.values()].some(({ backend }) => backend === HOME_PLAYER_BACKEND))
        return refuse('Stop Olni’s current chats before uninstalling')
      return answerOrRefuse(moveToTrash, 'Could not uninstall the model.')
    },
  }
}

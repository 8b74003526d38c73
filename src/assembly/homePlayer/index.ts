/** The teammate whose model runs on this Mac. All of this loads at the first request for him. */
import { join } from 'node:path'
import { app, shell } from '../../../shell'
import { homePlayerFeature } from '../../features/homePlayer/homePlayer'
import { detectMachine } from '../../lib/base/machine'
import { homePlayerScriptPath } from '../../lib/homePlayer/homePlayerScript'
import type { HomeTeammate } from '../../lib/homePlayer/homeTeammate'
import type { Areas } from '..'

export interface HomePlayerArea {
  teammate(): Promise<HomeTeammate>
  /** Loads nothing. */
  stopWarm(): Promise<void>
}

export function assembleHomePlayer(areas: Areas): HomePlayerArea {
  const { application, chat, integrations, launch, projects, security, windows } = areas
  const { appPath, env, home } = launch
  const { bridge, isTrustedSender } = security
  const { homeModel, uvArchive } = application.settings
  let loaded: Promise<HomeTeammate> | undefined

  /** Also passes the path, as an id alone finds only personal cloud projects. */
  async function projectFolderOf(projectId?: string): Promise<string | null> {
    const local = (await projects.readProjectsAsync()).find(
      ({ id, kind }) => id === projectId && kind !== 'cloud',
    )
    return projects.memberProjectRootAsync({ projectId, projectPath: local?.path })
  }

  async function load(): Promise<HomeTeammate> {
    const { createHomeTeammate } = await import('../../lib/homePlayer/homeTeammate')
    // The demo pretends a Mac for this area alone.
    const { TARQUEN_FAKE_HOME_MACHINE: pretended } = env
    return createHomeTeammate({
      home,
      machine: pretended ? detectMachine({ TARQUEN_FAKE_MACHINE: pretended }) : launch.machine,
      agentPathEnv: application.agentPathEnv,
      scriptPath: await homePlayerScriptPath(env, appPath),
      homeModel,
      uvDownload: uvArchive.url
        ? { ...uvArchive, runtimeDir: join(app.getPath('userData'), 'runtime') }
        : undefined,
      mail: {
        guard: areas.googleSession.googleSessionGuard,
        cache: integrations.googleMailCache,
        accounts: integrations.accounts,
        loadInboxSnapshot: integrations.loadInboxSnapshot,
      },
      chat: chat.turns,
      requests: application.requests,
      projectFolderOf,
      broadcastHomeStatus: status => bridge.push(windows.pages(), 'onHomePlayerEvent', status),
      trashItem: shell.trashItem,
      queueFileOperation: launch.files.queueFileOperation,
      stopOtherHelpers: () => areas.mind.unloadModel(),
      logTelemetry: launch.telemetry.logTelemetry,
    })
  }

  const teammate = () => (loaded ??= load())
  const stopWarm = async () => (await loaded)?.stopWarm()
  application.runningWork.enter('onDeviceModel', { end: stopWarm })
  homePlayerFeature({ bridge, isTrustedSender, addLane: chat.addLane, teammate })
  return { teammate, stopWarm }
}

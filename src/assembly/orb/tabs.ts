/**
 * Each window's Orb tab with its servers, and the desktop orb's cloud mode. Nothing runs until a tab or the orb is
 * opened.
 */
import { join } from 'node:path'
import { app, dialog, session, WebContentsView } from '../../../shell'
import { orbCloudFeature } from '../../features/orb/cloud'
import { orbTabsFeature } from '../../features/orb/tabs'
import { feedCliOverride } from '../../lib/feed/tool/commandRunner'
import { createDesktopOrbCloud } from '../../lib/orb/cloud/desktopOrbCloud'
import { createOrbBackend } from '../../lib/orb/cloud/orbBackend'
import { createSettingFiles } from '../../lib/orb/cloud/settingFile'
import { createOrbServers } from '../../lib/orb/servers/orbServers'
import { createOrbTabs, type OrbTabs } from '../../lib/orb/tabs/orbTabs'
import { windowOfPage } from '../../lib/security/pages'
import type { Areas } from '..'

export interface OrbTabsArea extends Pick<OrbTabs, 'allowsNavigation' | 'handlesExternal' | 'setVisible'> {
  /** Called by the menu's "Open the orb". */
  requestOrbFromFocusedWindow(): void
}

export function assembleOrbTabs(areas: Areas): OrbTabsArea {
  const { account, application, backend, launch, projects, windows } = areas
  const { bridge, folderTrust, isTrustedSender } = areas.security
  const { nuvroCli } = areas.productCli
  const { env, home, isPackaged } = launch
  const userData = app.getPath('userData')
  const toolHome = feedCliOverride(env, isPackaged).home
  const logTelemetry = (kind: string, fields: object) =>
    launch.telemetry.logTelemetry(kind, { ...fields, appVersion: app.getVersion() })

  const servers = createOrbServers({
    machine: launch.machine,
    mayStartTeam: folderTrust.mayStartTeam,
    bins: () => (env.NUVRO_CLI_BIN ? [env.NUVRO_CLI_BIN] : nuvroCli.orbNuvroCliCandidates()),
    launch: nuvroCli.nuvroCliLaunchAsync,
    env: () => ({
      ...nuvroCli.agentPathEnv(),
      ...(toolHome && { HOME: toolHome }),
      NUVRO_SKIP_UPDATE_CHECK: '1',
    }),
    stateDir: join(userData, 'orb'),
    linksFile: join(home, '.nuvro', 'state', 'gm-phone-links.json'),
  })
  application.runningWork.enter('orbServers', { end: servers.stopAll })

  const orbTabs = createOrbTabs({
    servers,
    logTelemetry,
    createView: (window, webPreferences) => new WebContentsView({ window, webPreferences }),
    fromPartition: session.fromPartition,
    findWindow: page => windowOfPage(windows.mainAppWindows(), page.id),
    ask: dialog.showMessageBox,
    openExternal: account.links.openOrdinaryExternal,
    onResult: result =>
      logTelemetry(
        'gm_orb_tab_open',
        result.ok ? { ok: true, reused: result.reused } : { ok: false, reused: false, reason: result.reason },
      ),
  })
  orbTabsFeature({
    bridge,
    isTrustedSender,
    orbTabs,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    defaultSpawnCwdAsync: application.folders.defaultSpawnCwdAsync,
  })

  orbCloudFeature({
    bridge,
    isTrustedSender,
    desktopOrbCloud: createDesktopOrbCloud({
      cloud: createOrbBackend({ getConfigPayloadAsync: account.getConfigPayloadAsync, backend }),
      files: createSettingFiles(join(userData, 'orb-cloud')),
      projects: projects.readProjectsAsync,
    }),
  })

  return {
    ...orbTabs,
    requestOrbFromFocusedWindow() {
      const open = windows.mainAppWindows()
      const focused = open.find(window => window.isFocused()) ?? open[0]
      const page = (focused ?? windows.createWindow()).webContents
      const request = () => bridge.push(page, 'onOrbOpenRequest')
      if (focused) request()
      else page.once('did-finish-load', request)
    },
  }
}

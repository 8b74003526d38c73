/** Gives the controller its ways to reach the person (the Stop bar, Escape, the question, the windows), and answers those. */
import type { MainBridge } from '../../../bridge/main'
import type { dialog, globalShortcut } from '../../../shell'
import { recordOf, textOf } from '../../lib/base/json/fields'
import { normalizeApp } from '../../lib/computerUse/apps/app'
import type { OwnApp } from '../../lib/computerUse/apps/appRules'
import { screenView } from '../../lib/computerUse/call/screenView'
import { createComputerUse } from '../../lib/computerUse/controller'
import type { RunHelper } from '../../lib/computerUse/helper/helperRunner'
import type { MacAccess } from '../../lib/computerUse/macAccess'
import type { SettingsStore } from '../../lib/computerUse/settings'
import type { Page } from '../../lib/security/pages'
import type { ComputerUsePane } from '../../lib/security/privacyPanes'
import type { ComputerUseStatus } from '../../types'
import { askComputerUseAppPermission } from './askAppPermission'
import { createStopBar, type StopBarNeeds } from './stopBar'

export interface ComputerUseFeatureNeeds extends Pick<StopBarNeeds, 'openWindow' | 'screen'> {
  bridge: MainBridge
  pages(): Page[]
  showMessageBox: typeof dialog.showMessageBox
  globalShortcut: typeof globalShortcut
  /** Then there is neither a bar nor a key. */
  inBackground: boolean
  store: SettingsStore
  mac: MacAccess
  runHelper: RunHelper
  ownApp(): OwnApp
  abortTurn(requestId: string): void
  logTelemetry(kind: string, fields: Record<string, unknown>): void
}

export type ComputerUseFeature = ReturnType<typeof computerUseFeature>

export function computerUseFeature(needs: ComputerUseFeatureNeeds) {
  const { bridge, globalShortcut, inBackground, logTelemetry, mac, runHelper } = needs
  const bar = createStopBar({
    openWindow: needs.openWindow,
    screen: needs.screen,
    windowNumbersTitled: mac.windowNumbersTitled,
    pressed: () => controller.stop('stop_button'),
  })

  const controller = createComputerUse({
    runHelper,
    store: needs.store,
    ownApp: needs.ownApp,
    getPermissions: mac.computerUsePermissionStatus,
    captureExcludeWindowIds: bar.windowIds,
    suspendStopKey: unregisterStopKey,
    resumeStopKey: registerStopKey,
    async askAppPermission(question, withdrawn) {
      const answer = await askComputerUseAppPermission(needs.showMessageBox, question, withdrawn)
      logTelemetry('computer_use_app_consent', { answer, requiresAlways: question.requiresAlways })
      return answer
    },
    onActiveChange(active, status) {
      logTelemetry('computer_use_session', { active })
      broadcast(status)
      return active ? Promise.allSettled([registerStopKey(), showBar()]) : takeDown()
    },
    onStop(requestId, reason) {
      logTelemetry('computer_use_stop', { reason })
      needs.abortTurn(requestId)
    },
  })

  /** When another app holds Escape, the bar is the way to stop. */
  async function registerStopKey(): Promise<void> {
    if (inBackground || !controller.activeRequestId()) return
    await globalShortcut.register('Escape', () => controller.stop('esc')).catch(() => {})
  }

  async function unregisterStopKey(): Promise<void> {
    await globalShortcut.unregister('Escape')
  }

  /** Gives the focus back to the app in front: the turn's first keys are meant for it. */
  async function showBar(): Promise<void> {
    if (inBackground) return
    const turn = controller.activeRequestId()
    const before = recordOf(await runHelper({ op: 'probe' }).catch(() => null))
    if (controller.activeRequestId() !== turn) return
    await bar.show(before.display ? screenView(before.display).display.bounds : undefined)
    const pid = normalizeApp(before.frontmost)?.pid
    if (pid && controller.activeRequestId() === turn) await runHelper({ op: 'activate', pid })
  }

  function takeDown(): Promise<void> {
    bar.hide()
    return unregisterStopKey()
  }

  function broadcast(status: ComputerUseStatus): ComputerUseStatus {
    bridge.push(needs.pages(), 'computerUse.onStateChange', status)
    return status
  }

  bridge.handle('computerUse.getStatus', controller.getStatus)

  bridge.handle('computerUse.setEnabled', async payload => {
    const status = await controller.setEnabled(recordOf(payload).enabled === true)
    logTelemetry('computer_use_toggle', { enabled: status.enabled })
    return broadcast(status)
  })

  bridge.handle('computerUse.removeAllowedApp', async payload =>
    broadcast(await controller.removeAllowedApp(textOf(recordOf(payload).name))),
  )

  bridge.handle('computerUse.stop', async () => ({
    ...(await controller.stop('renderer')),
    status: await controller.getStatus(),
  }))

  return {
    turnFields: controller.turnFields,
    endTurn: controller.endTurn,
    permissionStatus: mac.computerUsePermissionStatus,

    /** One relayed call of `local_computer_op`. Never fails. */
    async execute(args: unknown, turn: { requestId: string }) {
      const result = await controller.execute(args, turn)
      if (result.display) bar.moveTo(result.display.bounds)
      return result
    },

    askForAccess: (pane: ComputerUsePane) =>
      Promise.allSettled([mac.prompt(pane), pane === 'screen' && runHelper({ op: 'request_screen_access' })]),

    aboutToQuit(): void {
      const turn = controller.activeRequestId()
      if (turn) controller.endTurn(turn)
    },
  }
}

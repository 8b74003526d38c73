/** The cloud engine at this Mac's screen, keyboard and pointer. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { app, BrowserWindow, dialog, globalShortcut, screen } from '../../shell'
import { type ComputerUseFeature, computerUseFeature } from '../features/computerUse/computerUse'
import { createComputerHelper } from '../lib/computerUse/helper/computerHelper'
import { createMacAccess } from '../lib/computerUse/macAccess'
import { createJsonSettingsStore } from '../lib/computerUse/settings'
import type { Areas } from '.'

export type ComputerUseArea = Omit<ComputerUseFeature, 'aboutToQuit'>

export function assembleComputerUse({
  application,
  chat,
  launch,
  security,
  windows,
}: Areas): ComputerUseArea {
  const { appPath, dataFolder, env, files, invisible, machine, telemetry } = launch

  const computerUse = computerUseFeature({
    bridge: security.bridge,
    pages: windows.pages,
    openWindow: options => new BrowserWindow(invisible.invisibleWindowOptions(options)),
    screen,
    showMessageBox: dialog.showMessageBox,
    globalShortcut,
    inBackground: env.TARQUEN_BACKGROUND_WINDOW === '1',
    store: createJsonSettingsStore(join(dataFolder, 'computer-use.json'), files.queueFileOperation),
    mac: createMacAccess(machine),
    runHelper: createComputerHelper({
      machine,
      appRoot: appPath,
      isReleased: existsSync(join(appPath, 'app-update.yml')),
    }),
    ownApp: () => ({ pids: app.getProcessIds(), name: app.getName() }),
    abortTurn(requestId) {
      if (application.requests.activeNuvro2Turns.has(requestId)) chat.abortChatRequest(requestId, 'user')
    },
    logTelemetry: telemetry.logTelemetry,
  })
  app.on('will-quit', computerUse.aboutToQuit)
  return computerUse
}

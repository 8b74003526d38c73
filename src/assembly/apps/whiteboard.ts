/** Each project's Whiteboard. The board server and all that serves it wait for the first board that is opened. */
import { join } from 'node:path'
import { app } from '../../../shell'
import { whiteboardFeature } from '../../features/apps/whiteboard'
import { createPindrellBindings } from '../../lib/apps/whiteboard/bindings'
import { createHostedBoard } from '../../lib/apps/whiteboard/hosted/hostedBoard'
import type { PindrellRuntime } from '../../lib/apps/whiteboard/runtime'
import type { HostedBoard } from '../../lib/browser/surface/options'
import type { Areas } from '..'

export function assembleWhiteboard(areas: Areas): { hostedBoard: HostedBoard } {
  const { account, application, projects, security, windows } = areas
  const { appPath, home, machine } = areas.launch
  const { backendUrl, whiteboardUrl, whiteboardResources, whiteboardPort } = application.settings
  let runtime: Promise<PindrellRuntime> | undefined

  async function makeRuntime(): Promise<PindrellRuntime> {
    const made = (await import('../../lib/apps/whiteboard/runtime')).createPindrellRuntime({
      resourceDir: whiteboardResources || join(appPath, 'resources/pindrell'),
      bindings: createPindrellBindings({ directory: join(app.getPath('userData'), 'pindrell-projects') }),
      port: whiteboardPort,
      env: application.agentPathEnv(),
      home,
      machine,
    })
    app.once('will-quit', () => void made.close())
    return made
  }

  whiteboardFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    readProjectsAsync: projects.readProjectsAsync,
    loadAccount: account.loadLocalFleetAccount,
    browserSurfaceFor: windows.appBrowserWindows.forSender,
    async openBoard(path) {
      runtime ??= makeRuntime()
      return (await runtime).open(path)
    },
  })

  const preload = join(appPath, 'dist/hostedBoard.js')
  return { hostedBoard: createHostedBoard({ whiteboardUrl, backendUrl, preload }) }
}

/** The browser as engines use it. Nothing listens and no window opens until a turn asks for the tools. */
import { app, BrowserWindow } from '../../../shell'
import { type AgentBrowser, createAgentBrowser } from '../../lib/browser/agent/agentBrowser'
import { createAgentPanelHost } from '../../lib/browser/agent/panelHost'
import {
  type AgentBrowserControl,
  createAgentBrowserControl,
} from '../../lib/browser/agent/tools/agentControl'
import { projectForMemberRoot } from '../../lib/projects/projectForMemberRoot'
import { createEngineQuestions } from '../../lib/security/engineQuestions'
import { windowOfPage } from '../../lib/security/pages'
import type { Areas } from '..'
import { agentToolsSlots } from '../slots'

export type AgentBrowserArea = AgentBrowserControl & Pick<AgentBrowser, 'ownsWebContents'>

export function assembleAgentBrowser(areas: Areas): AgentBrowserArea {
  const { application, browser, chat, launch, look, projects, security, threads, windows } = areas
  const { bridge } = security
  const { logTelemetry } = launch.telemetry
  const browsers = windows.appBrowserWindows
  const windowOf = (threadId: string) =>
    windowOfPage(windows.mainAppWindows(), chat.ownership.editorOf(threadId))

  const agentBrowser = createAgentBrowser({
    createWindow: options => new BrowserWindow(launch.invisible.invisibleWindowOptions(options)),
    logTelemetry,
    loginAsk: browser.loginGate,
    panel: createAgentPanelHost({
      listWindows: windows.mainAppWindows,
      focusedWindow: BrowserWindow.getFocusedWindow,
      ownerWindowFor: windowOf,
      surfaceFor: ({ webContents }) => browsers.forSender(webContents),
      showsSurface: ({ webContents }) => browsers.peek(webContents)?.isVisible() ?? false,
      requestOpen: ({ webContents }) => bridge.push(webContents, 'onBrowserPanelOpen'),
    }),
  })
  const control = createAgentBrowserControl({
    agentBrowser,
    interfaceStore: look,
    askForEngine: createEngineQuestions({
      allowOnce: security.allowOnce,
      windowOf,
      async titleOf({ threadId, folder }) {
        const project = await projectForMemberRoot(await projects.readProjectsAsync(), folder)
        const chats = project ? await threads.listThreadsAsync(project.id) : []
        return chats.find(({ id }) => id === threadId)?.title
      },
    }),
    neighbours: agentToolsSlots(areas),
    userDataFolder: app.getPath('userData'),
    scriptCommand: application.scripts.scriptCommand,
  })
  application.runningWork.enter('agentBrowserControl', { end: control.stopAgentBrowserControl })

  return { ...control, ownsWebContents: agentBrowser.ownsWebContents }
}

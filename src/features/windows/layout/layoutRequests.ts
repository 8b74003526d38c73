/** What a page reports about its window, and what it asks for after a reload or a restart. */
import { randomUUID } from 'node:crypto'
import type { MainBridge } from '../../../../bridge/main'
import type { BrowserWindow } from '../../../../shell'
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import { trimmedTextOf } from '../../../lib/base/json/fields'
import type { PageMessage } from '../../../lib/security/pages'
import { cleanChatTabs } from '../../../lib/windows/layout/chatTabs'
import type { WindowsNeighbours } from '../../../lib/windows/neighbours'
import { nextViewContext, type ViewContext } from '../../../lib/windows/viewContext'
import { windowIdentifier } from '../../../lib/windows/windowTarget'
import type { WindowLayout, WindowState } from './windowLayout'

export interface LayoutRequestsNeeds {
  bridge: MainBridge
  layout: Pick<WindowLayout, 'stateOf' | 'hasDraftOwner' | 'save' | 'scheduleSave'>
  windowOf: (message: PageMessage) => BrowserWindow | null
  shownChats: WindowsNeighbours['shownChats']
  unsentWords: WindowsNeighbours['unsentWords']
  onViewChange: (context: ViewContext) => void
}

const LONGEST_TITLE = 200

export function layoutRequestsFeature({
  bridge,
  layout,
  windowOf,
  shownChats,
  unsentWords,
  onViewChange,
}: LayoutRequestsNeeds): void {
  const oncePerWindow = createSingleFlights<string, WindowState>()

  function stateOf(message: PageMessage): WindowState | undefined {
    const window = windowOf(message)
    return window ? layout.stateOf(window) : undefined
  }

  bridge.handle('setWindowContext', (reported, message) => {
    const state = stateOf(message)
    if (!state) return false
    if (typeof reported?.view === 'string') {
      const context = nextViewContext(state.viewContext, reported.view, reported.dock)
      if (context !== state.viewContext) onViewChange(context)
      state.viewContext = context
    }
    // A page without a project yet must not clear the chat with which its window was opened.
    const projectId = windowIdentifier(reported?.projectId)
    if (projectId) {
      state.projectId = projectId
      state.threadId = windowIdentifier(reported.threadId)
      layout.scheduleSave()
    }
    const title = trimmedTextOf(reported?.title).slice(0, LONGEST_TITLE)
    if (title) windowOf(message)?.setTitle(title)
    if (typeof reported?.chatScreen === 'boolean') shownChats.screen(message.sender.id, reported.chatScreen)
    return true
  })

  bridge.handle('getWindowChatTabs', (_nothing, message) => stateOf(message)?.chatTabs ?? null)

  bridge.handle('saveWindowChatTabs', (tabs, message) => {
    const state = stateOf(message)
    const chatTabs = cleanChatTabs(tabs)
    if (!state || !chatTabs) return false
    state.chatTabs = chatTabs
    return layout.save()
  })

  bridge.handle('getWindowDraftOwner', (_nothing, message) => {
    const state = stateOf(message)
    return state ? oncePerWindow(state, () => draftOwnerOf(state)) : null
  })

  /** Drafts under an unsaved id would be lost at a restart, so the id is saved before it is returned. */
  async function draftOwnerOf(state: WindowState): Promise<string> {
    const own = state.draftOwner
    const owners = await unsentWords.owners().catch((): string[] => [])
    if (own && owners.includes(own)) return own
    // A window without unsent text gets that of a closed one, which would be visible nowhere else.
    const next = owners.find(owner => !layout.hasDraftOwner(owner)) ?? own ?? randomUUID()
    if (next === own) return next
    state.draftOwner = next
    if (await layout.save()) return next
    state.draftOwner = own
    if (own) return own
    throw new Error('Could not save the window draft identity.')
  }
}

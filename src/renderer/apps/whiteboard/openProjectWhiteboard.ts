import type { Bridge } from '../../../../bridge/page'
import type { BrowserTab, Project } from '../../../types'
import { TOO_MANY_TABS } from '../../browser/tokenUsageTab'
import { isSamePage } from './boardTabs'

export const COULD_NOT_OPEN = 'Could not open Whiteboard. Try again.'

export type BoardBridge = Pick<
  Bridge,
  'openPindrell' | 'openHostedPindrell' | `browser${'GetState' | 'OpenTab' | 'ActivateTab' | 'CloseTab'}`
>

/**
 * Shows the project's board in the browser's active tab and returns its address, without leaving a second or dead tab.
 * If the request becomes outdated, closes the tab that it has opened and returns nothing.
 */
export async function openProjectWhiteboard(
  bridge: BoardBridge,
  project: Project | undefined,
  isCurrent: () => boolean,
): Promise<string | undefined> {
  if (!isCurrent()) return
  if (project?.kind === 'cloud') return openHostedBoard(bridge, project.id, isCurrent)
  if (!project?.path) throw new Error('Open a project first.')
  return openLocalBoard(bridge, project.path, isCurrent)
}

async function openHostedBoard(bridge: BoardBridge, projectId: string, isCurrent: () => boolean) {
  const { ok, id, created, url, reason, error } = await bridge.openHostedPindrell({ projectId })
  const hasTab = ok && url && id !== undefined
  const isShown = hasTab && isCurrent() && (await bridge.browserActivateTab(id)).ok
  const isOvertaken = !isCurrent()
  if (isShown && !isOvertaken) return url
  if (created && id !== undefined) await bridge.browserCloseTab(id)
  if (isOvertaken) return
  if (hasTab) throw new Error('Could not show the cloud whiteboard. Try again.')
  throw new Error(
    reason === 'tab_cap' ? TOO_MANY_TABS : error || 'Could not open the cloud whiteboard. Try again.',
  )
}

async function openLocalBoard(bridge: BoardBridge, projectPath: string, isCurrent: () => boolean) {
  const close = (tabs: BrowserTab[]) => Promise.all(tabs.map(({ id }) => bridge.browserCloseTab(id)))
  const board = await bridge.openPindrell({ projectPath })
  if (!isCurrent()) return
  if (!board.ok) throw new Error(board.error || COULD_NOT_OPEN)

  const { state } = await bridge.browserGetState()
  if (!isCurrent()) return
  const matching = state?.tabs.filter(({ url }) => isSamePage(url, board.url)) ?? []
  const healthy = matching.filter(tab => !tab.crashed && !tab.unresponsive && !tab.loadError)
  const kept = healthy.find(({ id }) => id === state?.activeTabId) ?? healthy[0]
  const isShown = kept && (await bridge.browserActivateTab(kept.id)).ok
  if (!isCurrent()) return
  await close(matching.filter(tab => (isShown ? tab !== kept : !healthy.includes(tab))))
  if (!isCurrent()) return
  if (isShown) return board.url

  const { ok, id, reason } = await bridge.browserOpenTab(board.url)
  if (!isCurrent()) {
    if (ok && id !== undefined) await bridge.browserCloseTab(id)
    return
  }
  if (!ok) throw new Error(reason === 'tab_cap' ? TOO_MANY_TABS : COULD_NOT_OPEN)
  return board.url
}

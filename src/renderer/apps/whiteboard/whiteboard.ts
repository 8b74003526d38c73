/** Shows the project's board in the browser pane, and never leaves it there when the project changes. */
import { createKeyedQueue } from '../../../lib/base/async/keyedQueue'
import { messageOf } from '../../../lib/base/errors'
import { accountOf } from '../../account/accountOf'
import { browserOf } from '../../browser/model/browser'
import { desktopSurfaceVisibility, perWindow, showNotice } from '../../frame'
import { windowStorage } from '../../windowStorage'
import { isSameBoard, readActiveTab, rememberBoard } from './boardTabs'
import { COULD_NOT_OPEN, openProjectWhiteboard } from './openProjectWhiteboard'

export const whiteboardOf = perWindow(workbench => {
  const { bridge, dialogs, navigation, panels, projects } = workbench
  const account = accountOf(workbench)
  const inTurn = createKeyedQueue()
  let latest = 0
  let opened: { projectId: string; key: string; url: string } | undefined

  const placeNow = () => navigation.state.getState().place
  const activeProject = () => projects.find(placeNow().projectId)

  /** Changes with the project and with the person. */
  function pindrellProjectKey(): string {
    const { id, kind, path, businessId, workspaceId } = activeProject() ?? {}
    const accountSession = account.state.getState().config?.accountSession || ''
    return JSON.stringify([id, kind, path, businessId, workspaceId, accountSession])
  }

  /** False if a later request, another project or `isWanted` has cancelled it. */
  function openProjectPindrell(isWanted = () => true): Promise<boolean> {
    const [turn, project, key] = [++latest, activeProject(), pindrellProjectKey()]
    const isCurrent = () => turn === latest && isWanted() && key === pindrellProjectKey()
    return inTurn('board', async () => {
      if (!isCurrent()) return false
      if (!desktopSurfaceVisibility.browser) throw new Error('The Nuvro browser is unavailable.')
      const url = await openProjectWhiteboard(bridge, project, isCurrent)
      if (!url || !project || !isCurrent()) return false
      opened = { projectId: project.id, key, url }
      rememberBoard(windowStorage, project, url)
      if (placeNow().mainView !== 'teamChat') navigation.go({ mainView: 'chat' })
      dialogs.close('desktopOrb')
      panels.close('side-apps')
      browserOf(workbench).showWebTab()
      return true
    })
  }

  async function hideFormerBoard(): Promise<void> {
    if (!opened || opened.key === pindrellProjectKey()) return
    const { projectId, url } = opened
    opened = undefined
    const tab = await readActiveTab(bridge)
    if (!opened && tab && (tab.pindrellProjectId === projectId || isSameBoard(tab.url, url)))
      panels.close('browser')
  }
  for (const { state } of [navigation, projects, account]) state.subscribe(hideFormerBoard)

  return {
    openProjectPindrell,
    /** For a button: shows a failure to the person. */
    async launchPindrellAction(): Promise<void> {
      await openProjectPindrell().catch(error =>
        showNotice(workbench, 'Whiteboard', messageOf(error, COULD_NOT_OPEN)),
      )
    },
  }
})

/**
 * The window's app pane, for engines and typed commands. It is attached to a chat when that first needs it, and
 * detached when the person leaves: an engine can use only what they have in front of them.
 */
import { answerOrRefuse, refuse } from '../../../lib/base/answers'
import type { AppDescriptor, PaneRequest, PaneResult } from '../../../types'
import { perWindow } from '../../frame'
import { builtInPlaces } from '../builtInApps'
import { appsNavigationOf } from '../navigation/useAppsNavigation'
import { createPaneControls, type PaneControls } from './paneControls'
import { waitForPane } from './waitForPane'

const PANE_CHANGED = 'The pane changed. Read it again.'

interface Attachment {
  pane: string
  threadId: string
  controls: PaneControls
  isBound: Promise<boolean>
}

export const paneHostOf = perWindow(workbench => {
  const { bridge, navigation, panels, projects } = workbench
  let attached: Attachment | undefined

  const projectPath = () => projects.find(navigation.state.getState().place.projectId)?.path ?? ''

  /** Whether this chat is shown, so that the pane can be beside it. */
  function isInFront(threadId: string): boolean {
    const { place } = navigation.state.getState()
    return place.threadId === threadId && ['chat', 'teamChat'].includes(place.mainView)
  }

  /** Returns the pane's id, or undefined if the chat can't have it. */
  async function attach(threadId: string): Promise<string | undefined> {
    if (!isInFront(threadId)) return undefined
    if (attached?.threadId !== threadId) {
      const pane = crypto.randomUUID()
      const isBound = bridge.bindAppPane({ pane, threadId }).catch(() => false)
      attached = { pane, threadId, controls: createPaneControls(), isBound }
    }
    const mine = attached
    if (await mine.isBound) return mine.pane
    if (attached === mine) attached = undefined
  }

  navigation.state.subscribe(() => {
    if (!attached || isInFront(attached.threadId)) return
    attached = undefined
    // If this fails, the pane's requests stay unanswered.
    bridge.bindAppPane(null).catch(() => {})
  })

  bridge.onAppPaneAction(async request => {
    const mine = attached
    if (mine?.pane === request.pane)
      bridge.replyAppPane(request.id, await answerOrRefuse(() => answer(request, mine)))
  })

  async function answer(request: PaneRequest, attachment: Attachment): Promise<PaneResult> {
    if (request.action === 'open') return open(request.app?.trim() ?? '', attachment)
    const root = paneRoot()
    if (!root) return refuse('The app pane is closed. Open an app first.')
    const result = attachment.controls.run(root, request)
    return request.action === 'describe' ? { ...result, app: await nameOf(root.dataset.appPaneSlug) } : result
  }

  async function open(name: string, attachment: Attachment): Promise<PaneResult> {
    const path = projectPath()
    const { slug = '', native } = name ? await findApp(name, path) : {}
    if (attached !== attachment) return refuse(PANE_CHANGED)
    if (native === 'pindrell') return openWhiteboard()
    if (builtInPlaces[native ?? '']) return refuse('This app needs the whole window. Open it from Apps.')
    appsNavigationOf(workbench).navigate(path, false, slug || null)
    panels.open('side-apps')
    const drawn = () => (paneRoot()?.dataset.appPaneSlug === slug ? paneRoot() : null)
    // Reads a slowly loading app as far as it is drawn.
    const root =
      (await waitForPane(() => (drawn()?.querySelector('[aria-busy=true]') ? null : drawn()))) ?? drawn()
    return root ? attachment.controls.snapshot(root) : refuse('The app pane did not open. Try again.')
  }

  /** The board is a web page, so it opens in the browser pane. */
  async function openWhiteboard(): Promise<PaneResult> {
    const { whiteboardOf } = await import('../whiteboard/whiteboard')
    const isShown = await whiteboardOf(workbench).openProjectPindrell()
    return isShown ? { ok: true, text: 'Whiteboard is open in the browser pane.' } : refuse(PANE_CHANGED)
  }

  async function nameOf(slug?: string): Promise<string | undefined> {
    const { apps } = await bridge.listApps(projectPath())
    return apps?.find(app => app.slug === slug)?.name
  }

  async function findApp(name: string, path: string): Promise<AppDescriptor> {
    const { ok, apps = [], error } = await bridge.listApps(path)
    if (!ok) throw new Error(error)
    const app = apps.find(app =>
      [app.slug, app.name].some(known => known.toLowerCase() === name.toLowerCase()),
    )
    if (!app)
      throw new Error(`No app is called “${name}”. There are: ${apps.map(app => app.name).join(', ')}.`)
    return app
  }

  return {
    attach,
    isInFront,
    hasControl(ref: string): boolean {
      const root = paneRoot()
      return root !== null && (attached?.controls ?? createPaneControls()).has(root, ref)
    },
  }
})

const paneRoot = () => document.querySelector<HTMLElement>('[data-app-pane-slug]')

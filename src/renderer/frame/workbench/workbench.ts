/**
 * What all screens of a window work with, made once when its page starts. The store of an area doesn't belong here: it is
 * made on first use, with `perWindow`.
 */
import type { Bridge } from '../../../../bridge/page'
import { within } from '../../../lib/base/async/within'
import { type Composing, createComposing, restoreChatDrafts } from '../../chat/composer'
import { type Chats, createChats } from '../../chat/model'
import { createEngines, type Engines } from '../../engines'
import { createProjects, type Projects } from '../../projects/projects'
import { windowStorage } from '../../windowStorage'
import { fallbackMainView, normalizeMainView } from '../mainView'
import { createNavigation, type Navigation, nowhere } from '../navigation/navigation'
import { keepPlace, placeBeforeReload } from '../navigation/placeBeforeReload'
import { openingPlace } from '../opening/openingPlace'
import { createPanels, type Panels } from '../panels/panels'
import { createListActions, type ListActions } from '../sidebar/listActions'
import type { Contribution } from '../slots/contribution'
import { gatherSlots, type Slots } from '../slots/slots'
import { givenNameOf, moveGivenName } from '../tabs/tabNames'
import { createTabs, type Tabs } from '../tabs/tabs'
import { ACTIVE_PROJECT_KEY } from './activeProjectKey'
import { createDialogs, type Dialogs } from './dialogs'
import { perWindow } from './perWindow'

const DRAFTS_PATIENCE_MS = 500
const START_VIEW_KEY = 'tarquen:default-main-view:v1'

export interface Workbench {
  bridge: Bridge
  slots: Slots
  navigation: Navigation
  tabs: Tabs
  panels: Panels
  dialogs: Dialogs
  projects: Projects
  chats: Chats
  composing: Composing
  engines: Engines
  listActions: ListActions
  /** Reads the projects and goes to where the window begins. Can be tried again when they can't be read. */
  open(): Promise<void>
  /** What the window shows. The main process wants it for the next start and for its log. */
  tellContext(context: Parameters<Bridge['setWindowContext']>[0]): void
}

export function createWorkbench(bridge: Bridge, contributions: readonly Contribution[]): Workbench {
  const slots = gatherSlots(contributions)
  const navigation = createNavigation(nowhere)
  const panels = createPanels(navigation)
  const projects = createProjects(bridge)
  const engines = createEngines({ bridge })
  const chatModel = createChats({
    bridge,
    showChat(projectId, threadId) {
      const { place } = navigation.state.getState()
      // The person's first message has made a chat of the empty one, and they are where they were.
      const isSameChat = place.projectId === projectId && !place.threadId
      navigation.go({ mainView: 'chat', projectId, threadId }, { leavesTrace: !isSameChat })
    },
    findProject: projects.find,
    givenNameOf,
    moveGivenName,
    engineDefaults: () => engines.state.getState().defaults,
    fitToModel: engines.fitToModel,
    hooks: () => chatHooksOf(workbench),
  })
  const chats: Chats = {
    ...chatModel,
    // It exists from its first message on; until then a project has one empty chat, and nothing that could pile up.
    newChat(projectId) {
      navigation.go({ mainView: 'chat', projectId, threadId: '' })
      return ''
    },
    newThread(projectId, context, messages, options) {
      const threadId = chatModel.newThread(projectId, context, messages, options)
      if (options?.openInSplit) panels.showChatBeside(projectId, threadId)
      return threadId
    },
  }
  const tabs = createTabs({
    bridge,
    navigation,
    panels: slots.panels,
    isRunning: threadId => chats.state.getState().runningThreads.has(threadId),
  })
  let restoring: Promise<boolean> | undefined
  let drafting: Promise<void> | undefined
  navigation.state.subscribe(({ place }) => {
    keepPlace(place)
    windowStorage.write(ACTIVE_PROJECT_KEY, place.projectId)
  })
  bridge.onOpenThread(({ projectId, threadId }) => void chats.selectThread(projectId, threadId))

  const workbench: Workbench = {
    bridge,
    slots,
    navigation,
    tabs,
    panels,
    dialogs: createDialogs(),
    projects,
    chats,
    composing: createComposing({ bridge }),
    engines,
    listActions: createListActions({ bridge, projects, chats, navigation, tabs }),

    async open() {
      // Unsent words are there before anybody writes on, unless a slow disk would hold the window up.
      drafting ??= restoreChatDrafts({ bridge, chats, projects })
      await Promise.all([projects.load(), within(DRAFTS_PATIENCE_MS, drafting)])
      const { list } = projects.state.getState()
      if (!list) return
      // The window doesn't wait for its tabs.
      restoring ??= tabs.restore(new Set(list.map(({ id }) => id)))
      const startView = normalizeMainView(windowStorage.read(START_VIEW_KEY) ?? fallbackMainView())
      const before = placeBeforeReload()
      const place = openingPlace({
        projects: list,
        before,
        target: bridge.windowTarget,
        lastProjectId: windowStorage.read(ACTIVE_PROJECT_KEY),
        startView: slots.views.has(startView) ? startView : 'chat',
      })
      navigation.go(place, { leavesTrace: false })
      const isFresh = bridge.windowTarget?.fresh && !before && place.mainView !== 'chat'
      if (isFresh && !(await restoring)) navigation.go({ mainView: 'chat' }, { leavesTrace: false })
    },

    tellContext(context) {
      // Nobody here depends on it.
      bridge.setWindowContext(context).catch(() => {})
    },
  }
  return workbench
}

const chatHooksOf = perWindow(workbench => workbench.slots.chatHooks.map(hooksFor => hooksFor(workbench)))

/** The tabs of a window. They follow the person: wherever a chat is shown, it gets a tab, and that is the active one. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { Navigation, Place } from '../navigation/navigation'
import type { SidePanel } from '../slots/contribution'
import { type ChatTab, placeOf, tabAt, tabKey } from './chatTab'
import { filterRestoredChatTabs, tabsFromSaved, tabsToSave } from './savedTabs'
import { migrateRoomNames } from './tabNames'

/** Beyond this the first tab whose chat is at rest goes. The chat stays in the sidebar. */
const MOST_TABS = 24

export interface TabsNeeds {
  bridge: Pick<Bridge, 'getWindowChatTabs' | 'saveWindowChatTabs'>
  navigation: Navigation
  panels: readonly SidePanel[]
  isRunning: (threadId: string) => boolean
}

export interface TabsState {
  list: readonly ChatTab[]
  /** Empty while a view without a tab is shown. */
  activeKey: string
  /** The person is being asked whether this tab should close. */
  closing?: ChatTab
}

export type Tabs = ReturnType<typeof createTabs>

export function createTabs({ bridge, navigation, panels, isRunning }: TabsNeeds) {
  const state = createStore<TabsState>(() => ({ list: [], activeKey: '' }))
  const placeNow = () => navigation.state.getState().place

  function follow(place: Place): void {
    const tab = tabAt(place)
    if (!tab) return void state.setState({ activeKey: '' })
    const { list, activeKey: keyBefore } = state.getState()
    const activeKey = tabKey(tab)
    const own = list.findIndex(other => tabKey(other) === activeKey)
    // As in a browser, an empty tab becomes what is opened in it.
    const empty = list.findIndex(other => other.kind === 'empty-chat' && tabKey(other) === keyBefore)
    const at = own >= 0 ? own : empty
    const next = at >= 0 ? list.with(at, { ...list[own], ...tab }) : [...list, tab]
    const spare =
      next.length > MOST_TABS && list.find(other => other !== list[at] && !isRunning(other.threadId))
    state.setState({ list: next.filter(other => other !== spare), activeKey })
  }
  follow(placeNow())
  navigation.state.subscribe(({ place }, before) => place !== before.place && follow(place))

  function activate(tab: ChatTab, options?: { leavesTrace?: boolean }): void {
    const isActive = tabKey(tab) === state.getState().activeKey
    const stays = (id: string) => isActive || !panels.some(panel => panel.id === id && panel.closesWithTab)
    navigation.go({ ...placeOf(tab), panels: placeNow().panels.filter(stays) }, options)
  }

  /** The tab after it takes its place, else the one before it, else an empty chat. */
  function close(tab: ChatTab, options?: { leavesTrace?: boolean }): void {
    const { list, activeKey } = state.getState()
    const at = list.findIndex(other => tabKey(other) === tabKey(tab))
    state.setState({ closing: undefined })
    if (at < 0 || (list.length === 1 && tab.kind === 'empty-chat')) return
    const rest = list.toSpliced(at, 1)
    state.setState({ list: rest })
    const next = rest[at] ?? rest.at(-1) ?? { kind: 'empty-chat', projectId: tab.projectId, threadId: '' }
    if (tabKey(tab) === activeKey) activate(next, options)
  }

  function requestClose(tab: ChatTab): void {
    if (isRunning(tab.threadId)) state.setState({ closing: tab })
    else close(tab)
  }

  function saveFromNowOn(): void {
    let saved = ''
    const save = ({ list }: TabsState) => {
      const tabs = tabsToSave(list)
      if (JSON.stringify(tabs) === saved) return
      saved = JSON.stringify(tabs)
      // The window works without; only its next start lacks them.
      bridge.saveWindowChatTabs(tabs).catch(() => {})
    }
    save(state.getState())
    state.subscribe(save)
  }

  return {
    state,
    activate,
    close,
    requestClose,
    keepOpen: () => state.setState({ closing: undefined }),

    closeActiveTab(): void {
      const { list, activeKey } = state.getState()
      const active = list.find(tab => tabKey(tab) === activeKey)
      if (active) requestClose(active)
      // A view without a tab closes by going back to the tabs.
      else if (list.length > 0) activate(list.at(-1)!)
    },

    /** Takes tabs away whose chat or project is gone. The window has left them by then. */
    forget: (isGone: (tab: ChatTab) => boolean) =>
      state.setState(({ list }) => ({ list: list.filter(tab => !isGone(tab)) })),

    /** Puts the saved tabs before those that were opened meanwhile, and answers whether there were any. */
    async restore(projectIds: ReadonlySet<string>): Promise<boolean> {
      const saved = (await bridge.getWindowChatTabs().catch(() => null)) ?? { rooms: [], threads: [] }
      migrateRoomNames(saved.rooms)
      const restored = tabsFromSaved(filterRestoredChatTabs(saved, projectIds))
      const byKey = new Map<string, ChatTab>()
      for (const tab of [...restored, ...state.getState().list])
        byKey.set(tabKey(tab), { ...byKey.get(tabKey(tab)), ...tab })
      state.setState({ list: [...byKey.values()] })
      saveFromNowOn()
      return restored.length > 0
    },
  }
}

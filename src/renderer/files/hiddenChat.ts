import { createStore } from 'zustand/vanilla'
import type { ViewName } from '../../lib/windows/viewNames'
import { perWindow } from '../frame'
import type { NavigationState } from '../frame/navigation/navigation'

/** Whether the person has gone to a main view, or has asked for the one that was there already. */
export const wantsMainView = (now: NavigationState, before: NavigationState): boolean =>
  now.asked !== before.asked ||
  (['mainView', 'projectId', 'threadId'] as const).some(key => now.place[key] !== before.place[key])

/** Whether a panel has the chat's room as well. Asking for a chat or a view, or closing the panel, ends that. */
export const hiddenChatBeside = (panel: ViewName) =>
  perWindow(({ navigation }) => {
    const state = createStore(() => false)
    const isOpen = () => navigation.state.getState().place.panels.includes(panel)
    navigation.state.subscribe((now, before) => {
      if (wantsMainView(now, before) || !isOpen()) state.setState(false)
    })
    return { state, toggle: () => state.setState(hidden => !hidden && isOpen()) }
  })

export const hiddenChatOf = hiddenChatBeside('files')

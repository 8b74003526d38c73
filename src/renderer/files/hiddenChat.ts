import { createStore } from 'zustand/vanilla'
import type { ViewName } from '../../lib/windows/viewNames'
import { perWindow } from '../frame'
import type { Place } from '../frame/navigation/navigation'

/** Whether the main view shows something else than before. */
export const hasMoved = (place: Place, before: Place): boolean =>
  (['mainView', 'projectId', 'threadId'] as const).some(key => place[key] !== before[key])

/** Whether a panel has the chat's room as well. Going somewhere else, or closing it, brings the chat back. */
export const hiddenChatBeside = (panel: ViewName) =>
  perWindow(({ navigation }) => {
    const state = createStore(() => false)
    const isOpen = () => navigation.state.getState().place.panels.includes(panel)
    navigation.state.subscribe(({ place }, { place: before }) => {
      if (hasMoved(place, before) || !isOpen()) state.setState(false)
    })
    return { state, toggle: () => state.setState(hidden => !hidden && isOpen()) }
  })

export const hiddenChatOf = hiddenChatBeside('files')

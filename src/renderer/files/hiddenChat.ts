import { createStore } from 'zustand/vanilla'
import type { ViewName } from '../../lib/windows/viewNames'
import { perWindow } from '../frame'

/** Whether a panel has the chat's room as well. Going somewhere else, or closing it, brings the chat back. */
export const hiddenChatBeside = (panel: ViewName) =>
  perWindow(({ navigation }) => {
    const state = createStore(() => false)
    const isOpen = () => navigation.state.getState().place.panels.includes(panel)
    navigation.state.subscribe(({ place }, { place: before }) => {
      const hasMoved = (['mainView', 'projectId', 'threadId'] as const).some(
        key => place[key] !== before[key],
      )
      if (hasMoved || !isOpen()) state.setState(false)
    })
    return { state, toggle: () => state.setState(hidden => !hidden && isOpen()) }
  })

export const hiddenChatOf = hiddenChatBeside('files')

import { createStore } from 'zustand/vanilla'
import { perWindow } from '../frame'

/** Whether the files have the chat's room as well. Going somewhere else, or closing them, brings the chat back. */
export const hiddenChatOf = perWindow(({ navigation }) => {
  const state = createStore(() => false)
  const areFilesOpen = () => navigation.state.getState().place.panels.includes('files')
  navigation.state.subscribe(({ place }, { place: before }) => {
    const hasMoved = (['mainView', 'projectId', 'threadId'] as const).some(key => place[key] !== before[key])
    if (hasMoved || !areFilesOpen()) state.setState(false)
  })
  return { state, toggle: () => state.setState(hidden => !hidden && areFilesOpen()) }
})

import { createStore } from 'zustand/vanilla'
import { showsAll } from '../frame/mainView'
import { windowStorage } from '../windowStorage'

const KEY = 'tarquen:voice-visible'

/** Voice is offered only to a person who has switched it on, or with all other hidden surfaces, as in the demo. */
export const isVoiceVisible = createStore(() => {
  const chosen = windowStorage.read(KEY)
  return chosen === null ? showsAll : chosen === '1'
})

export function setVoiceVisible(isVisible: boolean): void {
  windowStorage.write(KEY, isVisible ? '1' : '0')
  isVoiceVisible.setState(isVisible)
}

import { createStore } from 'zustand/vanilla'
import { windowStorage } from '../windowStorage'

const KEY = 'tarquen:voice-visible'

/** Voice is offered only to a person who has switched it on. */
export const isVoiceVisible = createStore(() => windowStorage.read(KEY) === '1')

export function setVoiceVisible(isVisible: boolean): void {
  windowStorage.write(KEY, isVisible ? '1' : '0')
  isVoiceVisible.setState(isVisible)
}

/** Whether the composer offers ambient listening. Off until the person asks for it, and the same in all windows. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { windowStorage } from '../windowStorage'

const KEY = 'tarquen:ambient-in-chat:v1'
const read = () => windowStorage.read(KEY) === '1'
const ambientInChat = createStore(read)
globalThis.addEventListener?.('storage', ({ key }) => key === KEY && ambientInChat.setState(read()))

export const useAmbientInChat = (): boolean => useStore(ambientInChat)

export function setAmbientInChat(isShown: boolean): void {
  windowStorage.write(KEY, isShown ? '1' : '0')
  ambientInChat.setState(isShown)
}

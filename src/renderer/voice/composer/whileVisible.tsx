import type { ComponentType } from 'react'
import { useStore } from 'zustand'
import { lazyView } from '../../ui'
import type { VoiceChat } from '../conversation/tasks'
import { isVoiceVisible } from '../visibility'

export function whileVisible(load: () => Promise<ComponentType<VoiceChat>>): ComponentType<VoiceChat> {
  const View = lazyView(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when the contribution loads
  return function WhileVisible(chat: VoiceChat) {
    return useStore(isVoiceVisible) && <View {...chat} />
  }
}

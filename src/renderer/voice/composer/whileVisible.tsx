import type { ComponentType } from 'react'
import { useStore } from 'zustand'
import { lazyView } from '../../ui'
import { isVoiceVisible } from '../visibility'

export function whileVisible<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const View = lazyView(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when the contribution loads
  return function WhileVisible(props: Props) {
    return useStore(isVoiceVisible) && <View {...props} />
  }
}

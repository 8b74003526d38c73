import type { ComponentType, FunctionComponent } from 'react'
import { lazyView } from '../ui'
import { useAmbientInChat } from './ambientInChat'
import { useAmbientStatus } from './ambientStatus'

/** A control that isn't loaded for people who never listen. */
export function onceInUse<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const View = lazyView(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when the contribution loads
  return function OnceInUse(props: Props) {
    const [isOffered, isKnown] = [useAmbientInChat(), useAmbientStatus(Boolean)]
    return (isOffered || isKnown) && <View {...props} />
  }
}

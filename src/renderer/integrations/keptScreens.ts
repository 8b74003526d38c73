import { accountOf } from '../account/accountOf'
import { perWindow } from '../frame'

/**
 * What the inbox or the calendar holds, one for each place that `key` names. It outlives its screen, so that a look at
 * another one costs the person nothing. It ends with the sign-in.
 */
export function keptScreens<Screen>() {
  return perWindow(workbench => {
    const kept = new Map<string, Screen>()
    accountOf(workbench).state.subscribe(({ config }, before) => {
      if (config?.accountSession !== before.config?.accountSession) kept.clear()
    })
    return (key: string, open: () => Screen): Screen => {
      if (!kept.has(key)) kept.set(key, open())
      return kept.get(key)!
    }
  })
}

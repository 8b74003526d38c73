import { accountOf } from '../account/accountOf'
import { perWindow } from '../frame'

/**
 * The state of the inbox or the calendar, one for each `key`. It outlives its screen, so that nothing is lost by
 * looking at another one. It ends with the sign-in.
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

/**
 * Code that isn't needed for the first paint. React's own `lazy` doesn't do here: it holds back what has loaded for 0.3 s,
 * suspends also for code that is there already, and remembers a failure for good.
 */
import { type ComponentType, type ReactNode, useEffect, useState } from 'react'

/** The code of a view didn't load. */
export class ViewLoadError extends Error {}

const notFetched = new Map<unknown, () => Promise<unknown>>()

/**
 * A component whose code comes when the page is idle, or when it is shown before that. A failure to load is thrown to the
 * boundary around it, and the next showing tries again.
 */
export function lazyView<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder: ReactNode = null,
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | undefined
  async function fetchCode() {
    notFetched.delete(LazyView)
    Loaded ??= await load()
    return Loaded
  }

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when its module loads
  function LazyView(props: Props) {
    const [{ View, failure }, setCode] = useState<{ View?: typeof Loaded; failure?: Error }>({ View: Loaded })
    useEffect(() => {
      if (View) return
      fetchCode().then(
        View => setCode({ View }),
        cause => setCode({ failure: new ViewLoadError('The code of this view did not load.', { cause }) }),
      )
    }, [View])
    if (failure) throw failure
    return View ? <View {...props} /> : placeholder
  }

  notFetched.set(LazyView, fetchCode)
  return LazyView
}

/** Fetches the code of lazy views, one whenever the page has nothing else to do, so that opening them doesn't wait. */
export async function fetchViewsAhead({ except }: { except: readonly ComponentType[] }): Promise<void> {
  for (const view of except) notFetched.delete(view)
  // Also reaches the views that fetched code declares.
  for (const fetchCode of notFetched.values()) {
    await new Promise(resolve => requestIdleCallback(resolve))
    // Told when the view is shown.
    await fetchCode().catch(() => {})
  }
}

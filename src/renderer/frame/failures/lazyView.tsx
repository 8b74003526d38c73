import { type ComponentType, lazy } from 'react'

/** The code of a view didn't load. */
export class ViewLoadError extends Error {}

const failedLoads = new Set<() => void>()

/** A view whose code comes when it is first shown. Wants a Suspense and a ViewErrorBoundary around it. */
export function lazyView<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const prepare = () =>
    lazy(async () => {
      try {
        return { default: await load() }
      } catch (cause) {
        failedLoads.add(renew)
        throw new ViewLoadError('The code of this view did not load.', { cause })
      }
    })
  let View = prepare()
  const renew = () => {
    View = prepare()
  }
  return (props: Props) => <View {...props} />
}

/** React remembers a failed load for good. From here on, the next showing loads again. */
export function forgetFailedLoads(): void {
  for (const renew of failedLoads) renew()
  failedLoads.clear()
}

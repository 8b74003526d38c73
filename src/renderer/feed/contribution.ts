import type { Contribution } from '../frame'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: { feed: lazyView(async () => (await import('./FeedSurface')).FeedSurface) },
}

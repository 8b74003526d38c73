import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { BackToTeam } from './BackToTeam'

export const contribution: Contribution = {
  views: { teamHub: lazyView(async () => (await import('./TeamHubView')).TeamHubView) },
  topBarItems: [BackToTeam],
}

import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { UnseenResultsRow } from './UnseenResultsRow'

export const contribution: Contribution = {
  views: {
    dovuvuru: lazyView(async () => (await import('./stage/DovuvuruPreviewView')).DovuvuruPreviewView),
  },
  sidebarItems: [UnseenResultsRow],
}

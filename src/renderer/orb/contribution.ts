import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { WaitingAnswersRow } from './WaitingAnswersRow'

export const contribution: Contribution = {
  views: {
    dovuvuru: lazyView(async () => (await import('./stage/DovuvuruPreviewView')).DovuvuruPreviewView),
  },
  sidebarItems: [WaitingAnswersRow],
}

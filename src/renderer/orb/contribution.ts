import type { Contribution } from '../frame'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: {
    dovuvuru: lazyView(async () => (await import('./stage/DovuvuruPreviewView')).DovuvuruPreviewView),
  },
}

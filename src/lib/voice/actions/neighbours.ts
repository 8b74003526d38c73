import type { Fields } from '../../base/json/fields'
import type { PageActionKind } from './browser/pageKinds'
import type { Desktop } from './desktop'
import type { Done } from './outcome'

export interface VoiceActionsNeighbours {
  /** Reads and works the page in the person's own browser. Refuses with `fail`, as every action does. */
  browserPages: { runPageAction(kind: PageActionKind, payload: Fields, desktop: Desktop): Promise<Done> }
}

/** What the person stops has failed for the tool, which keeps no other word for it. Pages may import this. */
import { recordsOf, textOf } from '../base/json/fields'

/** Whoever ended it has signed that, and notes may follow. What others call failed waits for the person's decision. */
export const isStoppedByPerson = ({ status, events }: { status?: unknown; events?: unknown }): boolean =>
  textOf(status).trim().toLowerCase() === 'failed' &&
  recordsOf(events).findLast(({ event_type }) => event_type !== 'message')?.actor === 'human'

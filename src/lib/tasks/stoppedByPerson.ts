/** Tasks that the person stops get the status "failed": the tool has no other. Pages may import this. */
import { recordsOf, textOf } from '../base/json/fields'

/** True when a person signed the last event; notes don't count. Other failed tasks wait for a decision. */
export const isStoppedByPerson = ({ status, events }: { status?: unknown; events?: unknown }): boolean =>
  textOf(status).trim().toLowerCase() === 'failed' &&
  recordsOf(events).findLast(({ event_type }) => event_type !== 'message')?.actor === 'human'

/** For tests and the demo: the cards that the stand-in's `feed` starts from. */
import type { FeedAuthorWire, FeedCardWire } from '../../../src/types'

/** In the project. Holds `{ cards }`, the newest first; feed/store.js has the other fields. */
export const FEED_FILE = '.nuvro/state/feed/feed.json'

export const teammate = (name: string): FeedAuthorWire => ({
  id: `agent:${name.toLowerCase()}`,
  name,
  type: 'agent',
})

/** A proposal of Ava's that waits for a decision, unless `fields` say otherwise. */
export function feedCard(id: string, fields: Partial<FeedCardWire> = {}): FeedCardWire {
  const { kind = 'proposal', needs_decision = kind === 'proposal' && !fields.decision } = fields
  return {
    id,
    kind,
    title: fields.body && kind === 'post' ? '' : `Card ${id}`,
    body: '',
    author: teammate('Ava'),
    created_at: new Date().toISOString(),
    state: needs_decision ? 'pending' : 'done',
    needs_decision,
    reactions: [],
    replies: [],
    ...fields,
  }
}

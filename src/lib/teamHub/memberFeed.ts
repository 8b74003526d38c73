/** The project's member feed: one line for each finished run. It only grows, so it is read from its end. */
import type { ProjectMemberTuskelEvent } from '../../types'
import { hasText } from '../base/json/fields'
import { readJsonLinesFile } from '../projects/ownFiles'

export const MEMBER_FEED_EVENT_SCHEMA = 'nuvro.tuskel.member_feed_event.v1'

const TAIL_LINES = 500
/** The small tail nearly always holds enough lines. */
const TAIL_BYTES = [512 * 1024, 4 * 1024 * 1024]

/** The newest event of each member and actor. Never fails. */
export async function readLatestTuskelMemberEvents(feedPath: string) {
  const latest = new Map<string, ProjectMemberTuskelEvent>()
  for (const event of await readTail(feedPath).catch(() => [])) {
    if (event.schema !== MEMBER_FEED_EVENT_SCHEMA) continue
    for (const name of [event.member, event.actor].filter(hasText)) {
      latest.set(name, event as unknown as ProjectMemberTuskelEvent)
    }
  }
  return latest
}

async function readTail(feedPath: string) {
  let events: Awaited<ReturnType<typeof readJsonLinesFile>> = []
  for (const tailBytes of TAIL_BYTES) {
    if (events.length < TAIL_LINES) events = await readJsonLinesFile(feedPath, { tailBytes })
  }
  return events.slice(-TAIL_LINES)
}

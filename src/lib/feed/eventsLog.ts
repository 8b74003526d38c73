/** What the person saw and decided, as counts and times: in a file for local projects, at the backend for the others. */
import { rename, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { createKeyedQueue } from '../base/async/keyedQueue'
import { DAY_MS } from '../base/durations'
import { ifMissing } from '../base/errors'
import { appendJsonLines } from '../base/files/jsonLinesFile'
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../base/json/fields'
import { answered, failed } from './answers'
import { post } from './business/backendCall'
import type { Heartbeat } from './heartbeat'
import { safeCardId } from './inputs'
import type { Operation, OperationNeeds } from './operation'

const EVENTS = ['session_start', 'session_end', 'card_seen', 'card_dwell', 'card_decide']
/** New cards come in out of sight, so it takes the person to see them. */
const LOOKS = ['card_seen', 'card_decide']
const CHOICES = ['approve', 'dismiss', 'adjust']
const MAX_EVENTS = 500
const MAX_EVENTS_PER_REQUEST = 50
const MAX_EVENT_MS = DAY_MS
const EVENTS_FILE_MAX_BYTES = 5 * 1024 * 1024

export function createEventsLog(
  { remote, now }: Pick<OperationNeeds, 'remote' | 'now'>,
  home: string,
  noteLook: Heartbeat['noteLook'],
): Operation {
  const file = join(home, '.nuvro/feed/events.jsonl')
  // Two rotations side by side would move the new file over the old one.
  const inTurn = createKeyedQueue()

  return async (source, asked) => {
    const events = listOf(asked.events).slice(0, MAX_EVENTS).map(recordOf).flatMap(cleanEvent)
    const accepted = answered({ accepted: events.length })
    if (events.length === 0) return accepted
    if (events.some(({ event }) => LOOKS.includes(event))) noteLook(source)
    if (source.kind === 'local') {
      const stamp = { project: source.projectPath, logged_at: new Date(now()).toISOString() }
      const written = inTurn(file, () => append(events.map(event => ({ ...event, ...stamp }))))
      return written.then(
        () => accepted,
        () => failed(0),
      )
    }
    for (let from = 0; from < events.length; from += MAX_EVENTS_PER_REQUEST) {
      const answer = await remote(
        source,
        '/events',
        post({ events: events.slice(from, from + MAX_EVENTS_PER_REQUEST) }),
      )
      if (!answer.ok) return answer
    }
    return accepted
  }

  async function append(lines: object[]): Promise<void> {
    const size = (await stat(file).catch(ifMissing))?.size ?? 0
    if (size > EVENTS_FILE_MAX_BYTES) await rename(file, join(home, '.nuvro/feed/events.1.jsonl'))
    await appendJsonLines(file, lines)
  }
}

function cleanEvent({ event: name, choice, ...item }: Fields) {
  const event = textOf(name)
  const [session_id, at] = [trimmedTextOf(item.session_id).slice(0, 80), trimmedTextOf(item.at).slice(0, 40)]
  if (!EVENTS.includes(event) || !session_id || !at) return []
  const [card_id, ms] = [safeCardId(item.card_id), numberOf(item.ms) ?? -1]
  return [
    {
      event,
      session_id,
      at,
      ...(card_id && { card_id }),
      ...(ms >= 0 && { ms: Math.min(Math.round(ms), MAX_EVENT_MS) }),
      ...(event === 'card_decide' && CHOICES.includes(textOf(choice)) && { choice }),
    },
  ]
}

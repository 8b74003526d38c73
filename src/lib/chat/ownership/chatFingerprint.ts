import { createHash } from 'node:crypto'
import type { Thread } from '../../../types'
import { isRecord } from '../../base/json/json'
import { isAmbientOwnedMessage } from '../../threads/mergeMessages'
import { MODEL_FIELDS } from '../engineModels'

/**
 * Two copies of a chat have the same fingerprint when a window that holds one of them needs no other: what the main
 * process writes one message at a time is merged into every save, so it doesn't count.
 */
export function chatFingerprint(thread: Thread | null | undefined): string {
  const content = [
    ...(thread?.messages ?? []).filter(message => !isAmbientOwnedMessage(message)),
    thread?.sessionId,
    thread?.backend,
    ...MODEL_FIELDS.map(field => thread?.[field]),
    thread?.archivedAt,
  ]
  const hash = createHash('sha256')
  // One by one: the text of a long chat as a whole takes three times as long.
  for (const value of content) hash.update(JSON.stringify([inOneOrder(value)]))
  return hash.digest('hex')
}

/** The same with sorted keys: a window may build the same message in another order. */
function inOneOrder(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inOneOrder)
  if (!isRecord(value)) return value
  const keys = Object.keys(value).sort()
  return Object.fromEntries(keys.map(key => [key, inOneOrder(value[key])]))
}

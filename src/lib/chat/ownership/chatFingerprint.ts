import type { Thread } from '../../../types'
import { isRecord } from '../../base/json/json'
import { sha256 } from '../../base/sha256'
import { forEachInSteps } from '../../threads/inSteps'
import { isAmbientOwnedMessage } from '../../threads/mergeMessages'
import { MODEL_FIELDS } from '../engineModels'

/**
 * Equal for two copies of a chat when a window that holds one needn't read the other. Messages that the main process
 * writes itself are merged into every save, so they don't count.
 */
export function chatFingerprint(thread: Thread | null | undefined): string {
  const content = [
    ...(thread?.messages ?? []).filter(message => !isAmbientOwnedMessage(message)),
    thread?.sessionId,
    thread?.backend,
    ...MODEL_FIELDS.map(field => thread?.[field]),
    thread?.archivedAt,
  ]
  return sha256(content.map(digestOf).join())
}

/** Digests by message: a turn changes few messages of a long chat. */
const digests = new WeakMap<object, string>()

/** Call it before a chat's first fingerprint: making all digests at once would hold up everything else. */
export const digestInSteps = ({ messages }: Thread): Promise<void> => forEachInSteps(messages, digestOf)

function digestOf(value: unknown): string {
  const known = isRecord(value) && digests.get(value)
  if (known) return known
  const digest = sha256(JSON.stringify([inOneOrder(value)]))
  if (isRecord(value)) digests.set(value, digest)
  return digest
}

/** Sorts the keys: a window may build the same message in another order. */
function inOneOrder(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inOneOrder)
  if (!isRecord(value)) return value
  const keys = Object.keys(value).sort()
  return Object.fromEntries(keys.map(key => [key, inOneOrder(value[key])]))
}

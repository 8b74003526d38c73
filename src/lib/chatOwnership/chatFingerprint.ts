import { createHash } from 'node:crypto'
import type { Thread } from '../../types'
import { isRecord } from '../core/json'
import { isAmbientOwnedMessage } from '../threads/mergeMessages'

/**
 * Two copies of a chat have the same fingerprint when a window that holds one of them needs no other: what the main
 * process writes one message at a time is merged into every save, so it doesn't count.
 */
export function chatFingerprint(thread: Thread | null | undefined): string {
  const content = [
    (thread?.messages ?? []).filter(message => !isAmbientOwnedMessage(message)),
    thread?.sessionId,
    thread?.backend,
    thread?.codexModel,
    thread?.claudeModel,
    thread?.cursorModel,
    thread?.devinModel,
    thread?.antigravityModel,
    thread?.archivedAt,
  ]
  return createHash('sha256').update(inOneOrder(content)).digest('hex')
}

/** JSON whose keys are sorted: a window may build the same message in another order. */
function inOneOrder(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(inOneOrder).join()}]`
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null'
  const fields = Object.keys(value)
    .filter(key => value[key] !== undefined)
    .sort()
  return `{${fields.map(key => `${JSON.stringify(key)}:${inOneOrder(value[key])}`).join()}}`
}

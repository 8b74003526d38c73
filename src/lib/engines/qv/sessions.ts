/** The sessions that `qv` keeps. They are its files, and are only read here. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CliSession, CliSessionSummary } from '../../../types'
import { ifMissing } from '../../base/errors'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { parseJsonLines } from '../../base/files/jsonLinesFile'
import { listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { canonicalDir, sanitizeKey } from './stateFolder'

const SEARCHED_ENTRIES = 200

/** There as long as `qv` knows the session. */
export const sessionFile = (stateRoot: string, id: unknown): string =>
  join(stateRoot, 'sessions', `${sanitizeKey(id)}.jsonl`)

export async function listCliSessions(
  stateRoot: string,
  { cwd, limit = 20 }: { cwd?: string; limit?: number } = {},
): Promise<CliSessionSummary[]> {
  const folder = cwd && (await canonicalDir(cwd))
  const sessions = await readIndex(stateRoot)
  return sessions.filter(session => !folder || session.cwd === folder).slice(0, Math.max(1, limit))
}

/** By its id, or by the beginning of it. */
export async function loadCliSession(stateRoot: string, idOrPrefix: unknown): Promise<CliSession | null> {
  const query = trimmedTextOf(idOrPrefix)
  if (!query) return null
  const index = await listCliSessions(stateRoot, { limit: SEARCHED_ENTRIES })
  const listed = index.find(({ id }) => id === query) ?? index.find(({ id }) => id.startsWith(query))
  const id = listed?.id ?? sanitizeKey(query)
  const text = await readFile(sessionFile(stateRoot, id), 'utf8').catch(ifMissing)
  if (text === undefined) return null

  let mode = listed?.mode || 'pro'
  let credits = 0
  let history: CliSession['history'] = []
  const diffs: unknown[] = []
  for (const line of parseJsonLines(text)) {
    mode = textOf(line.mode) || mode
    if (line.type === 'compact' && line.digest)
      history = [{ role: 'assistant', content: textOf(line.digest) }]
    if (line.type !== 'turn') continue
    for (const role of ['user', 'assistant'] as const)
      if (line[role]) history.push({ role, content: textOf(line[role]) })
    credits += numberOf(line.credits) ?? 0
    diffs.push(...listOf(line.diffs))
  }
  const turns = Math.floor(history.length / 2)
  return {
    id,
    cwd: listed?.cwd ?? '',
    mode,
    title: listed?.title || 'CLI session',
    turns,
    credits,
    history,
    diffs,
  }
}

async function readIndex(stateRoot: string): Promise<CliSessionSummary[]> {
  // There is no index if the tool has never run.
  const text = await readTextOrEmpty(join(stateRoot, 'sessions/index.json'))
  return listOf(recordOf(jsonOf(text)).sessions)
    .map(recordOf)
    .map(entry => ({
      id: textOf(entry.id),
      cwd: textOf(entry.cwd),
      mode: textOf(entry.mode),
      title: textOf(entry.title),
      turns: numberOf(entry.turns) ?? 0,
      credits: numberOf(entry.credits) ?? 0,
      updatedAt: textOf(entry.updatedAt),
    }))
    .filter(({ id }) => id)
}

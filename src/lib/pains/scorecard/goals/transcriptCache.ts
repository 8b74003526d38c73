/**
 * The goal lines of Claude Code's transcripts. These can take gigabytes and hardly contain such lines, so a file is
 * read only if it has changed, even after a restart, and only matching lines are decoded.
 */
import { mkdir, readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import * as z from 'zod/mini'
import { readJsonStrict } from '../../../base/files/strictJson'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { finiteNumber, recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import { collapseSpaces } from '../../../base/text/plainText'

const SCHEMA = 'tarquen.goal_ingestion_cache.v1'
const GOAL_STATUS = 'goal_status'

const GoalUpdate = z.object({
  condition: z.string(),
  sessionId: z.string(),
  met: z.boolean(),
  tokens: z.number(),
  durationMs: z.number(),
  timestamp: z.number(),
  cwd: z.string(),
})
const Entry = z.object({ mtimeMs: z.number(), size: z.number(), updates: z.array(GoalUpdate) })

export type GoalUpdate = z.infer<typeof GoalUpdate>
export type TranscriptCache = Awaited<ReturnType<typeof loadTranscriptCache>>

export async function loadTranscriptCache(cachePath: string) {
  const entries = await savedEntries(cachePath)
  let hasChanged = false

  /** Empty for an unreadable file. */
  async function updatesOf(file: string): Promise<GoalUpdate[]> {
    try {
      const { mtimeMs, size } = await stat(file)
      const known = entries.get(file)
      if (known?.mtimeMs === mtimeMs && known.size === size) return known.updates
      const updates = linesWith(GOAL_STATUS, await readFile(file)).flatMap(line => updateOf(line) ?? [])
      entries.set(file, { mtimeMs, size, updates })
      hasChanged = true
      return updates
    } catch {
      entries.delete(file)
      return []
    }
  }

  async function save(): Promise<void> {
    if (!hasChanged) return
    hasChanged = false
    const saved = { schema: SCHEMA, savedAt: new Date().toISOString(), files: Object.fromEntries(entries) }
    try {
      await mkdir(dirname(cachePath), { recursive: true })
      await writeFileAtomic(cachePath, JSON.stringify(saved))
    } catch {
      // If this fails, the next launch reads every transcript again.
    }
  }

  return { updatesOf, save }
}

async function savedEntries(cachePath: string) {
  const read = await readJsonStrict(cachePath)
  const { schema, files } = recordOf(read.ok && read.json)
  const entries = new Map<string, z.infer<typeof Entry>>()
  for (const [file, saved] of Object.entries(schema === SCHEMA ? recordOf(files) : {})) {
    const entry = Entry.safeParse(saved).data
    if (entry) entries.set(file, entry)
  }
  return entries
}

function linesWith(word: string, bytes: Buffer): string[] {
  const lines = []
  for (let at = bytes.indexOf(word); at >= 0; ) {
    const lineFeed = bytes.indexOf('\n', at)
    const end = lineFeed < 0 ? bytes.length : lineFeed
    lines.push(bytes.toString('utf8', bytes.lastIndexOf('\n', at) + 1, end))
    at = bytes.indexOf(word, end)
  }
  return lines
}

function updateOf(line: string): GoalUpdate | null {
  const row = recordOf(jsonOf(line))
  const attachment = recordOf(row.attachment)
  const condition = collapseSpaces(attachment.condition)
  if (attachment.type !== GOAL_STATUS || !condition) return null
  return {
    condition,
    sessionId: textOf(row.sessionId),
    met: attachment.met === true,
    tokens: finiteNumber(attachment.tokens) ?? 0,
    durationMs: finiteNumber(attachment.durationMs) ?? 0,
    timestamp: Date.parse(textOf(row.timestamp)) || 0,
    cwd: textOf(row.cwd),
  }
}

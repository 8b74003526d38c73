/**
 * Claude Code has no list of goals, so they are taken from its sessions' status lines: one per session and condition.
 */
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isDirectoryAsync } from '../../../base/files/fileProbes'
import { compactInlineText } from '../../../base/text/plainText'
import { type Goal, OBJECTIVE_LENGTH, type ProviderGoals } from './goalCounts'
import type { GoalUpdate, TranscriptCache } from './transcriptCache'

const FILES_AT_ONCE = 24

export async function readClaudeGoals(projectsDir: string, cache: TranscriptCache): Promise<ProviderGoals> {
  if (!(await isDirectoryAsync(projectsDir)))
    return { goals: [], error: `Claude projects directory not found: ${projectsDir}` }

  const updatesOf = async (file: string) =>
    (await cache.updatesOf(file)).map(update => ({
      ...update,
      sessionId: update.sessionId || basename(file, '.jsonl'),
    }))
  const files = await transcriptsBelow(projectsDir)
  const updates: GoalUpdate[] = []
  while (files.length > 0)
    updates.push(...(await Promise.all(files.splice(0, FILES_AT_ONCE).map(updatesOf))).flat())
  void cache.save()

  const goals = new Map<string, Goal>()
  for (const update of updates) {
    const id = `${update.sessionId}\n${update.condition}`
    goals.set(id, goalAfter(update, id, goals.get(id)))
  }
  return { goals: [...goals.values()], updates }
}

/** Once a goal is met, it stays met. */
function goalAfter(update: GoalUpdate, id: string, earlier?: Goal): Goal {
  const met = update.met || earlier?.met === true
  const firstAt = earlier?.createdAt || update.timestamp
  return {
    id,
    threadId: update.sessionId,
    objective: compactInlineText(update.condition, OBJECTIVE_LENGTH),
    status: met ? 'complete' : 'active',
    tokensUsed: Math.max(update.tokens, earlier?.tokensUsed ?? 0),
    timeUsedSeconds: Math.max(update.durationMs / 1000, earlier?.timeUsedSeconds ?? 0),
    createdAt: Math.min(firstAt, update.timestamp || firstAt),
    updatedAt: Math.max(update.timestamp, earlier?.updatedAt ?? 0),
    cwd: update.cwd,
    met,
    updates: (earlier?.updates ?? 0) + 1,
  }
}

/** Doesn't follow links, and skips unreadable folders. */
async function transcriptsBelow(root: string): Promise<string[]> {
  const files = []
  const folders = [root]
  for (let folder = folders.pop(); folder; folder = folders.pop())
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (entry.isDirectory()) folders.push(join(folder, entry.name))
      else if (entry.isFile() && entry.name.endsWith('.jsonl')) files.push(join(folder, entry.name))
    }
  return files
}

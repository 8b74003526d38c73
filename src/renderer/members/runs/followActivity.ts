/** Follows ticks that this window didn't start, such as those of the background runner, through the files that they keep. */

import { MINUTE_MS } from '../../../lib/base/durations'
import { jsonOf } from '../../../lib/base/json/json'
import type { MemberOperateEvent } from '../../../types'
import { memberLoopProgressEvent, parseMemberActivitySnapshot } from './activitySnapshot'

/** A tick that was killed leaves its file saying that it runs. */
const SILENT_AFTER_MS = 20 * MINUTE_MS

export function createActivityFollower(
  readFile: (path: string) => Promise<{ content?: string }>,
  onEvent: (event: MemberOperateEvent) => void,
) {
  const followed = new Map<string, { runId: string; lastId: number }>()
  const fileOf = (projectPath: string, slug: string) =>
    `${projectPath}/.nuvro/state/member-loops/${slug}.activity.json`

  /** Tells what is new since the last look. */
  async function look(projectPath: string, slug: string): Promise<void> {
    const file = fileOf(projectPath, slug)
    // If it can't be read now, the next look reads it.
    const { content = '' } = await readFile(file).catch(() => ({ content: '' }))
    const snapshot = parseMemberActivitySnapshot(jsonOf(content))
    if (!snapshot) return
    const { runId, status, events, updatedAt, outcome } = snapshot
    const run = { projectPath, slug, runId, keepWorking: true }
    const isLive = status === 'running' && Date.now() - Date.parse(updatedAt) < SILENT_AFTER_MS
    const known = followed.get(file)
    const lastId = known?.runId === runId ? known.lastId : undefined
    if (!isLive && !known) return
    if (lastId === undefined) onEvent({ ...run, type: 'started' })
    for (const step of events.filter(({ id }) => id > (lastId ?? 0))) {
      const event = memberLoopProgressEvent(step, snapshot, projectPath, slug)
      if (event) onEvent({ ...run, ...event })
    }
    if (isLive) return void followed.set(file, { runId, lastId: events.at(-1)?.id ?? 0 })
    followed.delete(file)
    onEvent({ ...run, type: 'exit', code: status === 'completed' || status === 'waiting' ? 0 : 1, outcome })
  }

  return { look, isFollowing: (projectPath: string, slug: string) => followed.has(fileOf(projectPath, slug)) }
}

import type { WorldWorkProjection } from '../../../types'
import { exactLabel, isSlug, timeOf } from '../text'

export const PROJECTION_SCHEMA = 'nuvro.task_projection.v1'
export const MOST_TASKS = 10_000

export interface WorkPlace {
  id: string
  title: string
  status: string
  version: number
  claimedBy?: string
}

export interface WorkSnapshot {
  generatedAt: string
  places: WorkPlace[]
  /** Some tasks can't be shown or told apart. */
  incomplete: boolean
}

/** Undefined for a projection without a time, which couldn't be told from a later one. */
export function normalizeWorkPlaces({
  generated_at: generatedAt,
  tasks,
}: WorldWorkProjection): WorkSnapshot | undefined {
  if (timeOf(generatedAt) === undefined) return undefined
  const ids = tasks.map(({ id }) => exactLabel(id, 128))
  const counts = new Map<string, number>()
  for (const id of ids) counts.set(id, (counts.get(id) ?? 0) + 1)
  const places = tasks.flatMap(
    ({ current_version: version, claimed_by: claimedBy, ...task }, at): WorkPlace[] => {
      const [id, title, status] = [ids[at], exactLabel(task.title, 120), exactLabel(task.status, 60)]
      if (!id || counts.get(id) !== 1 || !title || !status || version === null || version < 0) return []
      return [{ id, title, status, version, ...(status === 'claimed' && isSlug(claimedBy) && { claimedBy }) }]
    },
  )
  places.sort((a, b) => a.id.localeCompare(b.id))
  return { generatedAt, places, incomplete: places.length < tasks.length }
}

/** The tasks on a village's work board, from the projection that the command-line tool keeps. */
import { join } from 'node:path'
import type { WorldWorkProjection } from '../../../types'
import { demand } from '../../base/errors'
import { type Fields, hasText, recordOf } from '../../base/json/fields'
import { canonicalFolder, readWorldRecord } from '../safeRead'
import { exactLabel, isSafeFileText, isSlug, rawField, timeOf } from '../text'
import { MOST_TASKS, PROJECTION_SCHEMA } from '../view/workPlaces'

const LONGEST_PROOF = 6000

export async function readWorldWork(folder: string): Promise<{ projection: WorldWorkProjection }> {
  const { generatedAt, tasks } = await readSnapshot(folder)
  const slimmed = tasks.map(({ id, title, status, current_version: version, claimed_by }) => ({
    id: rawField(id, 128),
    title: rawField(title, 120),
    status: rawField(status, 60),
    current_version: Number.isSafeInteger(version) ? Number(version) : null,
    ...(status === 'claimed' && isSlug(claimed_by) && { claimed_by }),
  }))
  return {
    projection: {
      schema: PROJECTION_SCHEMA,
      workspace_root: folder,
      generated_at: generatedAt,
      tasks: slimmed,
    },
  }
}

/** Fails unless the task and its projection are exactly those that the window shows. */
export async function readWorldWorkDetail(folder: string, { selection }: Fields) {
  const shown = recordOf(selection)
  const { generatedAt, tasks } = await readSnapshot(folder)
  demand(shown.generatedAt === generatedAt && timeOf(generatedAt) !== undefined, 'The projection is another.')
  const isSame = (task: Fields, field: string, limit: number) =>
    exactLabel(shown[field], limit) !== '' &&
    exactLabel(task[field], limit) === exactLabel(shown[field], limit)
  const [task, second] = tasks.filter(task => isSame(task, 'id', 128))
  demand(task && !second && isSame(task, 'title', 120) && isSame(task, 'status', 60), 'The task is another.')
  const { version } = shown
  demand(
    Number.isSafeInteger(version) && Number(version) >= 0 && task.current_version === version,
    'The task has changed.',
  )

  const proof = [recordOf(task.review).proof, recordOf(task.metadata).latest_agent_proof].find(hasText) ?? ''
  demand(isSafeFileText(proof), 'The proof holds control characters.')
  // Enough UTF-16 units for one character beyond the limit.
  const characters = [...proof.trim().slice(0, 2 * LONGEST_PROOF + 1)]
  return {
    proof: characters.slice(0, LONGEST_PROOF).join('') || null,
    truncated: characters.length > LONGEST_PROOF,
  }
}

async function readSnapshot(folder: string) {
  const root = await canonicalFolder(folder)
  const projection = await readWorldRecord(root, join(root, '.nuvro/state/tasks.projection.json'), 16_777_216)
  const { schema, workspace_root: workspace, generated_at: generatedAt, tasks } = projection
  demand(schema === PROJECTION_SCHEMA && workspace === folder, 'That is not this project’s projection.')
  demand(typeof generatedAt === 'string' && generatedAt.length <= 64, 'The projection has no time.')
  demand(Array.isArray(tasks) && tasks.length <= MOST_TASKS, 'The projection has no list that can be shown.')
  return { generatedAt, tasks: tasks.map(recordOf) }
}

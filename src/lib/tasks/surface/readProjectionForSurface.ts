import type { TaskProjection } from '../../../types'
import { codeOf, messageOf } from '../../base/errors'
import { createKeptReads } from '../../base/files/keptReads'
import { readText } from '../../projects/ownFiles'
import { isTaskProjection, taskProjectionPath } from '../projection/taskProjection'
import { MISSING_PROJECTION } from './missingProjection'
import { attachMissionsForSurface } from './missionSurfaceShape'
import { compactTaskProjectionForSurface } from './taskSurfaceShape'

const MOST_PROJECTS = 100

/** A folder's tasks, missions and steering lines as a window gets them, or why there are none. */
export async function readProjectionForSurface(
  root: string,
): Promise<{ projection: TaskProjection | null; error?: string }> {
  try {
    const tasks = await readTasks(taskProjectionPath(root))
    if (!tasks) return { projection: null, error: 'invalid projection' }
    return { projection: await attachMissionsForSurface(root, tasks) }
  } catch (error) {
    return { projection: null, error: codeOf(error) === 'ENOENT' ? MISSING_PROJECTION : messageOf(error) }
  }
}

/** Views ask again and again, and the tasks of years take long to read. Callers share the answers. */
const readTasks = createKeptReads(async file => {
  const stored: unknown = JSON.parse(await readText(file))
  return isTaskProjection(stored) ? compactTaskProjectionForSurface(stored) : null
}, MOST_PROJECTS).read

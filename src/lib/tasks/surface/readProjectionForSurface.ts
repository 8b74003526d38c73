import type { TaskProjection } from '../../../types'
import { codeOf, messageOf } from '../../base/errors'
import { readFile } from '../../projects/ownFiles'
import { isTaskProjection, taskProjectionPath } from '../projection/taskProjection'
import { attachMissionsForSurface } from './missionSurfaceShape'
import { compactTaskProjectionForSurface } from './taskSurfaceShape'

/** A folder's tasks, missions and steering lines as a window gets them, or why there are none. */
export async function readProjectionForSurface(
  root: string,
): Promise<{ projection: TaskProjection | null; error?: string }> {
  try {
    const stored: unknown = JSON.parse(await readFile(taskProjectionPath(root), 'utf8'))
    if (!isTaskProjection(stored)) return { projection: null, error: 'invalid projection' }
    return { projection: await attachMissionsForSurface(root, compactTaskProjectionForSurface(stored)) }
  } catch (error) {
    return { projection: null, error: codeOf(error) === 'ENOENT' ? 'missing projection' : messageOf(error) }
  }
}

import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { MISSING_PROJECTION } from '../../../lib/tasks/surface/missingProjection'
import type { TaskBoardRow } from './boardState'

type Reader = Pick<Bridge, 'readTaskProjection' | 'discoverTaskProjections'>

/** The person's projects, then the other folders with tasks that lie where their checkouts do. Never rejects. */
export async function readTaskRows(
  bridge: Reader,
  projects: readonly TaskBoardRow['project'][],
): Promise<TaskBoardRow[]> {
  const [discovered, ...rows] = await Promise.all([
    // The person's projects are read anyway.
    bridge.discoverTaskProjections().catch(() => undefined),
    ...projects.filter(({ path }) => path).map(project => readTaskRow(bridge, project)),
  ])
  const paths = new Set(rows.map(({ project }) => project.path))
  return [...rows, ...(discovered ?? []).filter(({ project }) => !paths.has(project.path))]
}

export async function readTaskRow(bridge: Reader, project: TaskBoardRow['project']): Promise<TaskBoardRow> {
  try {
    const answer = project.path ? await bridge.readTaskProjection(project.path) : undefined
    const error = answer?.error === MISSING_PROJECTION ? undefined : answer?.error
    return { project, projection: answer?.projection ?? null, error }
  } catch (error) {
    return { project, projection: null, error: messageOf(error) }
  }
}

/** The three files that a pass decides from. */
import { join } from 'node:path'
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { isRecord } from '../../../base/json/json'
import { readJsonLinesFile, readJsonStrict } from '../../../projects/ownFiles'
import { TASK_PROJECTION_SCHEMA, taskProjectionPath } from '../../../tasks/projection/taskProjection'
import { COMMANDER_SUPERVISOR_SCHEMA, teamCommanderSupervisorPath } from '../commanderSupervisor'

export async function readLoopInputs(projectPath: string) {
  const paths = {
    projectPath,
    projectionPath: taskProjectionPath(projectPath),
    missionPath: join(projectPath, '.nuvro/state/missions.jsonl'),
    supervisorStatePath: teamCommanderSupervisorPath(projectPath),
  }
  const stored = await readJsonStrict(paths.projectionPath)
  // Without its tasks a pass would make existing ones again.
  if (!stored.ok) throw new Error(`${paths.projectionPath} can't be read: ${stored.error}`)
  const missions = (await readJsonLinesFile(paths.missionPath)).filter(
    line => line.schema === 'nuvro.mission.v1' && line.id && line.objective,
  )
  const read = await readJsonStrict(paths.supervisorStatePath)
  const supervisor = recordOf(read.ok && read.json)
  return {
    paths,
    projection: attachMissionProjection(isRecord(stored.json) ? stored.json : null, missions),
    supervisor: supervisor.schema === COMMANDER_SUPERVISOR_SCHEMA ? supervisor : null,
  }
}

/** A mission's last record counts, in the place of its first. */
function attachMissionProjection(stored: Fields | null, lines: Fields[]): Fields | null {
  if (lines.length === 0) return stored
  const projection = stored ?? { schema: TASK_PROJECTION_SCHEMA, generated_at: new Date().toISOString() }
  const missions = [...listOf(projection.missions).filter(isRecord), ...lines]
  return {
    ...projection,
    goals: projection.goals ?? { items: [] },
    tasks: listOf(projection.tasks),
    missions: [...new Map(missions.map(mission => [mission.id, mission])).values()],
  }
}

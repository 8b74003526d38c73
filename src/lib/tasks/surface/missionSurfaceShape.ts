/**
 * A project's missions and steering lines, as views show them beside the tasks. The command-line tool appends a whole
 * record at each change, so the last line of an id counts.
 */
import { join } from 'node:path'
import type { MissionProjection, SteeringProjection, TaskProjection } from '../../../types'
import { listOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { readJsonLinesFile } from '../../projects/ownFiles'
import { clipTaskSurfaceText } from './taskSurfaceShape'

export const MISSION_SURFACE_LIMIT = 50
const STEERING_SURFACE_LIMIT = 50

export async function attachMissionsForSurface(
  root: string,
  projection: TaskProjection,
): Promise<TaskProjection> {
  const [{ missions: all, total }, steering] = await Promise.all([
    readMissionLinesForSurface(root),
    readSteeringLinesForSurface(root),
  ])
  const missions = all.slice(0, MISSION_SURFACE_LIMIT)
  const [hasMissions, hasSteering] = [missions.length > 0, steering.length > 0]
  if (!hasMissions && !hasSteering) return projection
  return {
    ...projection,
    ...(hasMissions && { missions }),
    ...(hasSteering && { steering }),
    surface: {
      ...projection.surface,
      ...(hasMissions && { mission_count: missions.length, mission_total: total }),
      ...(hasSteering && { steering_count: steering.length }),
    },
  }
}

/** All missions, newest first: a run looks its own up here, even if no view shows it any more. */
export async function readMissionLinesForSurface(root: string) {
  const lines = await readStateLines<MissionProjection>(root, 'missions.jsonl', 'nuvro.mission.v1')
  const latest = lastOfEachId(lines.filter(line => line.objective))
  const missions = newestFirst(latest, line => line.updated_at || line.created_at).map(missionOf)
  return { missions, total: missions.length }
}

export async function readSteeringLinesForSurface(root: string): Promise<SteeringProjection[]> {
  const lines = await readStateLines<SteeringProjection>(root, 'steering.jsonl', 'nuvro.steering.v1')
  return newestFirst(lastOfEachId(lines), line => line.created_at)
    .slice(0, STEERING_SURFACE_LIMIT)
    .map(steeringOf)
}

const missionOf = ({ verifier_result: result, ...line }: MissionProjection): MissionProjection => ({
  schema: line.schema,
  id: line.id,
  objective: clipTaskSurfaceText(line.objective, 240),
  status: line.status || 'planning',
  always_on: line.always_on === true,
  ...orNull(line, ['slug', 'owner', 'cadence', 'runner', 'lane', 'verifier', 'stop_condition']),
  ...orNull(line, [
    'next_action',
    'last_tick_at',
    'next_run_at',
    'receipt_path',
    'proof',
    'created_at',
    'updated_at',
  ]),
  task_ids: listOf(line.task_ids).slice(0, 20),
  human_asks: firstTexts(line.human_asks, 240),
  verifier_result: isRecord(result)
    ? {
        command: result.command || null,
        status: result.status ?? null,
        passed: result.passed === true,
        stdout: clipTaskSurfaceText(result.stdout, 1000),
        stderr: clipTaskSurfaceText(result.stderr, 1000),
      }
    : null,
})

const steeringOf = (line: SteeringProjection): SteeringProjection => ({
  schema: line.schema,
  id: line.id,
  ...orNull(line, ['created_at', 'source', 'kind']),
  scope: isRecord(line.scope) ? orNull(line.scope, ['project', 'member', 'mission', 'surface']) : null,
  raw: line.raw ? clipTaskSurfaceText(line.raw, 500) : null,
  memory: firstTexts(line.memory, 180),
  anti_patterns: firstTexts(line.anti_patterns, 180),
  applies_to: firstTexts(line.applies_to, 80),
  status: line.status || 'active',
})

async function readStateLines<Line>(root: string, name: string, schema: string): Promise<Line[]> {
  // If the file can't be read, the tasks are still worth showing.
  const lines = await readJsonLinesFile(join(root, '.nuvro/state', name)).catch(() => [])
  return lines.filter(line => line.schema === schema && line.id) as Line[]
}

const lastOfEachId = <Line extends { id: string }>(lines: Line[]): Line[] => [
  ...new Map(lines.map(line => [line.id, line])).values(),
]

/** ISO times sort as text; lines without one come last. */
const newestFirst = <Line>(lines: Line[], timeOf: (line: Line) => unknown): Line[] =>
  lines.sort((one, other) => {
    const [first, second] = [textOf(timeOf(one)), textOf(timeOf(other))]
    return Number(first < second) - Number(first > second)
  })

const orNull = <Line, Name extends keyof Line>(line: Line, names: Name[]) =>
  Object.fromEntries(names.map(name => [name, line[name] || null])) as Pick<Line, Name>

const firstTexts = (list: unknown, longest: number): string[] =>
  listOf(list)
    .slice(0, 8)
    .map(text => clipTaskSurfaceText(text, longest))

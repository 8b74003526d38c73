/** Records for the team hub model, each with only the fields a test names. */
import { buildTeamHubModel, type TeamHubInput, type TeamHubRunInput } from '../../src/lib/teamHub/model'
import type {
  MissionProjection,
  NuvroTurnReceipt,
  ProjectMemberLoopStatus,
  ProjectTeamMember,
  TaskProjection,
  TaskProjectionTask,
} from '../../src/types'

export const hubNow = Date.parse('2025-01-01T00:15:00Z')

export interface Hub extends Partial<TeamHubInput>, Partial<Omit<TaskProjection, 'schema'>> {
  team?: ProjectTeamMember[]
}

/** The model of the project "Garden". */
export const hubOf = ({ team = [], tasks = [], missions, goals, steering, tuskel, ...input }: Hub) =>
  buildTeamHubModel({
    projects: [{ id: 'p', name: 'Garden', path: '/work/garden' }],
    teamByProject: { p: team },
    taskProjection: {
      schema: 'nuvro.task_projection.v1',
      generated_at: '',
      tasks,
      missions,
      goals,
      steering,
      tuskel,
    },
    now: hubNow,
    ...input,
  })

export const aMember = (slug: string, fields: Partial<ProjectTeamMember> = {}) =>
  ({ slug, ...fields }) as ProjectTeamMember

export const aLoop = (fields: Partial<ProjectMemberLoopStatus>) =>
  ({ state: 'ready', now: '', leaseStatus: 'idle', ...fields }) as ProjectMemberLoopStatus

export const aTask = (fields: Partial<TaskProjectionTask> = {}): TaskProjectionTask => ({
  id: 't1',
  display_id: 'TRQ-1',
  title: 'Fix the gate',
  status: 'claimed',
  current_version: 1,
  messages: [],
  events: [],
  ...fields,
})

export const said = (...contents: string[]) =>
  contents.map((content, version) => ({ version, actor: null, content, created_at: 1 }))

/** Always on, and due at `hubNow`. */
export const aMission = (fields: Partial<MissionProjection> = {}): MissionProjection => ({
  schema: 'nuvro.mission.v1',
  id: 'm1',
  objective: 'Ship notes',
  owner: 'ava',
  status: 'ready',
  always_on: true,
  cadence: '15m',
  last_tick_at: '2025-01-01T00:00:00Z',
  ...fields,
})

export const aRun = (fields: Partial<TeamHubRunInput> = {}): TeamHubRunInput => ({
  id: 'r1',
  title: 'Water the beds',
  projectId: 'p',
  context: { teamMember: 'ava' },
  ...fields,
})

export const aReceipt = (fields: Partial<NuvroTurnReceipt>): NuvroTurnReceipt => ({
  schema: 'tarquen.nuvro2.turn_receipt.v1',
  ...fields,
})

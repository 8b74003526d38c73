import { localDateFormat } from '../../../lib/base/text/localFormat'
import type { MissionProjection } from '../../../types'

export interface MissionEntry {
  mission: MissionProjection
  projectId: string
  projectName: string
}

export type MissionsState =
  | { kind: 'loading' }
  | { kind: 'error'; message: string }
  | { kind: 'ready'; missions: MissionEntry[]; selectedId: string | null }

export type MissionsEvent =
  | { type: 'loadStarted' }
  | { type: 'loadFailed'; message?: string }
  | { type: 'loadSucceeded'; missions: readonly MissionEntry[] }
  | { type: 'selectMission'; id: string }

export function missionsViewReducer(state: MissionsState, event: MissionsEvent): MissionsState {
  switch (event.type) {
    case 'loadStarted':
      return { kind: 'loading' }
    case 'loadFailed':
      return { kind: 'error', message: event.message || 'Could not load missions' }
    case 'loadSucceeded': {
      const missions = event.missions.toSorted(newestFirst)
      const kept = missions.find(({ mission }) => state.kind === 'ready' && mission.id === state.selectedId)
      return { kind: 'ready', missions, selectedId: (kept ?? missions[0])?.mission.id ?? null }
    }
    case 'selectMission':
      return state.kind === 'ready' && state.selectedId !== event.id
        ? { ...state, selectedId: event.id }
        : state
  }
}

const timeKey = ({ mission }: MissionEntry): string => String(mission.updated_at || mission.created_at || '')

const newestFirst = (one: MissionEntry, other: MissionEntry): number =>
  Number(timeKey(other) > timeKey(one)) - Number(timeKey(other) < timeKey(one))

export function formatMissionTime(time: string | number | null | undefined): string {
  if (time == null || time === '') return '—'
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return String(time)
  return dated(date)
}

const dated = localDateFormat({ month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })

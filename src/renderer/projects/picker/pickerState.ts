import { isRecord, jsonOf } from '../../../lib/base/json/json'
import type { CloudWorkspace } from '../../../types'
import { windowStorage } from '../../windowStorage'

const CACHE_KEY = 'tarquen:cloud-workspaces-cache:v1'

type Pending = { kind: 'pending'; attempt: number }

export interface ProjectPickerState {
  kind: 'loading' | 'ready'
  workspaces: readonly CloudWorkspace[]
  /** Why the workspaces couldn't be listed. */
  error: string
  create: { kind: 'idle' } | Pending
  /** The card before the system's folder picker. */
  local: { kind: 'closed' | 'open' } | Pending
  cloud: { kind: 'idle' } | (Pending & { id: string })
}

export type PickerAction =
  | { type: 'load' | 'loadFinished' | 'openLocal' | 'closeLocal' | 'localSucceeded' | 'localFinished' }
  | { type: 'createFinished' | 'cloudFinished' }
  | { type: 'loaded'; workspaces: readonly CloudWorkspace[]; error: string }
  | { type: 'loadFailed'; error: string }
  | { type: 'startLocal' | 'startCreate'; attempt: number }
  | { type: 'startCloud'; attempt: number; id: string }

/** With the workspaces of last time, however long ago that was. */
export function firstPickerState(): ProjectPickerState {
  const cache = jsonOf(windowStorage.read(CACHE_KEY) ?? '')
  const workspaces = isRecord(cache) && Array.isArray(cache.workspaces) ? cache.workspaces : []
  return {
    kind: workspaces.length > 0 ? 'ready' : 'loading',
    workspaces,
    error: '',
    create: { kind: 'idle' },
    local: { kind: 'closed' },
    cloud: { kind: 'idle' },
  }
}

export function cacheWorkspaces(workspaces: readonly CloudWorkspace[]): void {
  if (workspaces.length > 0)
    windowStorage.write(CACHE_KEY, JSON.stringify({ workspaces, updatedAt: Date.now() }))
}

export function pickerReducer(state: ProjectPickerState, action: PickerAction): ProjectPickerState {
  const moveLocal = (from: ProjectPickerState['local']['kind'], kind: 'closed' | 'open') =>
    state.local.kind === from ? { ...state, local: { kind } } : state
  switch (action.type) {
    case 'load':
      return { ...state, kind: 'loading' }
    case 'loaded':
      // An empty answer may only mean that the backend is slow.
      return {
        ...state,
        error: action.error,
        workspaces: action.workspaces.length > 0 ? action.workspaces : state.workspaces,
      }
    case 'loadFailed':
      return { ...state, error: action.error }
    case 'loadFinished':
      return { ...state, kind: 'ready' }
    case 'openLocal':
      return moveLocal('closed', 'open')
    case 'closeLocal':
      return moveLocal('open', 'closed')
    case 'startLocal':
      return { ...state, local: { kind: 'pending', attempt: action.attempt } }
    case 'localSucceeded':
      return { ...state, local: { kind: 'closed' } }
    case 'localFinished':
      return moveLocal('pending', 'open')
    case 'startCreate':
      return { ...state, create: { kind: 'pending', attempt: action.attempt } }
    case 'createFinished':
      return { ...state, create: { kind: 'idle' } }
    case 'startCloud':
      return { ...state, cloud: { kind: 'pending', attempt: action.attempt, id: action.id } }
    case 'cloudFinished':
      return { ...state, cloud: { kind: 'idle' } }
  }
}

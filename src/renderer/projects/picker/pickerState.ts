import type { CloudWorkspace } from '../../../types'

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
  | { type: 'loadFinished' | 'openLocal' | 'closeLocal' | 'localSucceeded' | 'localFinished' }
  | { type: 'createFinished' | 'cloudFinished' }
  | { type: 'loaded'; workspaces: readonly CloudWorkspace[]; error: string }
  | { type: 'loadFailed'; error: string }
  | { type: 'startLocal' | 'startCreate'; attempt: number }
  | { type: 'startCloud'; attempt: number; id: string }

export const firstPickerState: ProjectPickerState = {
  kind: 'loading',
  workspaces: [],
  error: '',
  create: { kind: 'idle' },
  local: { kind: 'closed' },
  cloud: { kind: 'idle' },
}

export function pickerReducer(state: ProjectPickerState, action: PickerAction): ProjectPickerState {
  const moveLocal = (from: ProjectPickerState['local']['kind'], kind: 'closed' | 'open') =>
    state.local.kind === from ? { ...state, local: { kind } } : state
  switch (action.type) {
    case 'loaded':
      return { ...state, error: action.error, workspaces: action.workspaces }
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

/** Requests can overlap. Each has an id, and an answer whose request is no longer open changes nothing. */
import type { DovuvuruStatusResult } from '../../../../types'

export interface SetupView {
  kind: 'loading' | 'setting-up' | 'missing' | 'ready' | 'failed'
  projectPath: string
  error?: string
}

export type SetupState = SetupView & { open: readonly string[] }

export type SetupEvent =
  | { type: 'setup-started' | 'setup-finished' | 'check-started'; id: string }
  | { type: 'check-finished'; id: string; view: SetupView }

export const SETUP_UNKNOWN: SetupState = { kind: 'loading', projectPath: '~/dovuvuru', open: [] }

export function dovuvuruSetupReducer(state: SetupState, event: SetupEvent): SetupState {
  const others = state.open.filter(id => id !== event.id)
  switch (event.type) {
    case 'setup-started':
      return { ...state, kind: 'setting-up', error: undefined, open: [...others, event.id] }
    case 'setup-finished':
      return { ...state, open: others }
    case 'check-started':
      return {
        ...state,
        kind: state.kind === 'setting-up' ? state.kind : 'loading',
        open: [...others, event.id],
      }
    case 'check-finished':
      return state.open.includes(event.id) ? { ...event.view, open: others } : state
  }
}

/** A folder that isn't in the list of projects counts as missing: setting up adds it. */
export function setupViewOf({ status, project, error, ...answer }: DovuvuruStatusResult): SetupView {
  const projectPath = answer.projectPath ?? SETUP_UNKNOWN.projectPath
  if (error) return { kind: 'failed', projectPath, error }
  return { kind: status === 'present' && project ? 'ready' : 'missing', projectPath }
}

export interface ActionState {
  kind: 'idle' | 'working' | 'failed'
  /** Stays during the next attempt, so that its line doesn't flicker. */
  error?: string
  open: readonly string[]
}

export type ActionEvent =
  { type: 'started' | 'finished'; id: string } | { type: 'result'; id: string; error?: string }

export const IDLE: ActionState = { kind: 'idle', open: [] }

export function actionStateReducer(state: ActionState, event: ActionEvent): ActionState {
  if (event.type === 'started') return { ...state, kind: 'working', open: [...state.open, event.id] }
  if (!state.open.includes(event.id)) return state
  if (event.type === 'result') return { ...state, kind: 'working', error: event.error }
  return { ...state, kind: state.error ? 'failed' : 'idle', open: state.open.filter(id => id !== event.id) }
}

/** The two steps in which a teammate is set up: where it works, then its name and engine. */
import type { Backend, ProjectMemberContract } from '../../../types'
import { ROLE_IN_SETUP } from '../roster/presence'

export type MemberPlace = 'cloud' | 'computer' | 'private'

export interface MemberSetupState {
  kind: 'place' | 'setup'
  place: MemberPlace
  engine: Backend | ''
  name: string
  error: string
  request: { kind: 'idle' } | { kind: 'working'; attempt: string }
  pending: readonly string[]
}

export type MemberSetupAction =
  | { type: 'choose'; place: MemberPlace }
  | { type: 'engine'; value: Backend }
  | { type: 'name'; value: string }
  | { type: 'continue' | 'back' }
  | { type: 'begin' | 'finished'; attempt: string }
  | { type: 'failed'; attempt: string; message: string }

export const firstSetupStep: MemberSetupState = {
  kind: 'place',
  place: 'computer',
  engine: '',
  name: '',
  error: '',
  request: { kind: 'idle' },
  pending: [],
}

export function memberSetupReducer(state: MemberSetupState, action: MemberSetupAction): MemberSetupState {
  const inStep = (kind: MemberSetupState['kind'], change: Partial<MemberSetupState>) =>
    state.kind === kind ? { ...state, ...change } : state
  switch (action.type) {
    case 'choose':
      return inStep('place', { place: action.place, engine: '', error: '' })
    case 'continue':
      return inStep('place', { kind: 'setup' })
    case 'back':
      return inStep('setup', { kind: 'place', error: '' })
    case 'engine':
      return inStep('setup', { engine: action.value })
    case 'name':
      return inStep('setup', { name: action.value })
    case 'begin': {
      const { attempt } = action
      return {
        ...state,
        request: { kind: 'working', attempt },
        pending: [...state.pending, attempt],
        error: '',
      }
    }
    case 'failed':
      return state.pending.includes(action.attempt) ? { ...state, error: action.message } : state
    case 'finished': {
      const pending = state.pending.filter(attempt => attempt !== action.attempt)
      return pending.length < state.pending.length ? { ...state, request: { kind: 'idle' }, pending } : state
    }
  }
}

const OPEN = 'To be defined in the first conversation.'

/** The first meeting fills in the rest. */
export const contractInSetup = (name: string): ProjectMemberContract => ({
  name: name.trim(),
  role: ROLE_IN_SETUP,
  mission: OPEN,
  scope: OPEN,
  proof: OPEN,
  stopRule: OPEN,
  setup: true,
})

import type { FolderAccessFullDiskStatus, FolderAccessGrant } from '../../types'
import { type ActionState, withoutId } from '../settings/requests'

export interface FolderAccess {
  grants?: readonly FolderAccessGrant[]
  fullDiskAccess?: FolderAccessFullDiskStatus
}

export type FolderAccessState = ActionState & FolderAccess

export type FolderAccessEvent =
  | { type: 'begin'; id: number; clearError: boolean }
  | { type: 'listStarted'; id: number }
  | { type: 'finish'; id: number }
  | ({ type: 'list' | 'grant' | 'revoke'; id: number } & FolderAccess)
  | { type: 'error'; id: number; message: string }

export function folderAccessReducer(state: FolderAccessState, event: FolderAccessEvent): FolderAccessState {
  const { ids } = state
  if (event.type === 'listStarted') return { ...state, ids: [...ids, event.id] }
  if (event.type === 'begin')
    return { ...state, isBusy: true, error: event.clearError ? '' : state.error, ids: [...ids, event.id] }
  if (!ids.includes(event.id)) return state
  switch (event.type) {
    case 'error':
      return { ...state, error: event.message }
    case 'finish':
      return { ...state, isBusy: false, ids: withoutId(ids, event.id) }
    default: {
      const { grants = state.grants, fullDiskAccess = state.fullDiskAccess } = event
      return { ...state, grants, fullDiskAccess, ids: event.type === 'list' ? withoutId(ids, event.id) : ids }
    }
  }
}

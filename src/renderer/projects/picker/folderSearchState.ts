import type { FolderSuggestion } from '../../../types'

export interface FolderSearchState {
  search: { kind: 'idle' } | { kind: 'loading'; attempt: number }
  add: { kind: 'idle' } | { kind: 'adding'; path: string; attempt: number }
  folders: readonly FolderSuggestion[]
  error: string
}

export type FolderSearchAction =
  | { type: 'searchStarted' | 'searchFinished'; attempt: number }
  | { type: 'searchResult'; attempt: number; folders: readonly FolderSuggestion[]; error: string }
  | { type: 'searchFailed'; attempt: number; message: string }
  | { type: 'addFailed'; message: string }
  | { type: 'addStarted'; path: string; attempt: number }
  | { type: 'addFinished' }

export const noFolderSearch: FolderSearchState = {
  search: { kind: 'idle' },
  add: { kind: 'idle' },
  folders: [],
  error: '',
}

/** Only the newest search changes the list: an older one may be slower. */
export function folderSearchReducer(state: FolderSearchState, action: FolderSearchAction): FolderSearchState {
  const ifNewest = (attempt: number, changes: Partial<FolderSearchState>) =>
    state.search.kind === 'loading' && state.search.attempt === attempt ? { ...state, ...changes } : state
  switch (action.type) {
    case 'searchStarted':
      return { ...state, search: { kind: 'loading', attempt: action.attempt } }
    case 'searchResult':
      return ifNewest(action.attempt, { folders: action.folders, error: action.error })
    case 'searchFailed':
      return ifNewest(action.attempt, { error: action.message })
    case 'searchFinished':
      return ifNewest(action.attempt, { search: { kind: 'idle' } })
    case 'addFailed':
      return { ...state, error: action.message }
    case 'addStarted':
      return { ...state, add: { kind: 'adding', path: action.path, attempt: action.attempt }, error: '' }
    case 'addFinished':
      return { ...state, add: { kind: 'idle' } }
  }
}

import { expect, onTestFinished, test, vi } from 'vitest'
import { type FolderSearchAction, folderSearchReducer, noFolderSearch } from './folderSearchState'
import { firstPickerState, type PickerAction, pickerReducer } from './pickerState'

test.each([
  ['{"workspaces":[{"id":"w1"}]}', 'ready', [{ id: 'w1' }]],
  ['{"workspaces":"w1"}', 'loading', []],
  ['{', 'loading', []],
])(
  'the cache %s starts the picker %s, and an empty refresh takes nothing away',
  (stored, kind, workspaces) => {
    vi.stubGlobal('localStorage', { getItem: () => stored })
    onTestFinished(() => void vi.unstubAllGlobals())
    expect(firstPickerState()).toMatchObject({ kind, workspaces })
    const refresh: PickerAction[] = [
      { type: 'load' },
      { type: 'loaded', workspaces: [], error: '' },
      { type: 'loadFinished' },
    ]
    expect(refresh.reduce(pickerReducer, firstPickerState())).toMatchObject({ kind: 'ready', workspaces })
  },
)

test('an older search that ends late changes nothing', () => {
  const actions: FolderSearchAction[] = [
    { type: 'searchStarted', attempt: 1 },
    { type: 'searchStarted', attempt: 2 },
    { type: 'searchResult', attempt: 1, folders: [], error: 'old' },
    { type: 'searchFailed', attempt: 1, message: 'old' },
    { type: 'searchFinished', attempt: 1 },
  ]
  expect(actions.reduce(folderSearchReducer, noFolderSearch)).toEqual({
    ...noFolderSearch,
    search: { kind: 'loading', attempt: 2 },
  })
})

import { expect, test } from 'vitest'
import { type FolderSearchAction, folderSearchReducer, noFolderSearch } from './folderSearchState'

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

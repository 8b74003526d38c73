import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { countStart } from './countedStart'

test.each([
  ['member-loops/ada.spend.json', '{ "runs": ', /^The file .*ada\.spend\.json is damaged\. Delete it/],
  [
    'member-loops.json',
    '{ "members": { "ada": { "dailyCapUsd": "lots" } } }',
    /^Today’s spending can’t be checked/,
  ],
  [
    'member-loops.json',
    '{ "members": { "ada": { "dailyCapUsd": 0 } } }',
    /^Spending is off for this teammate/,
  ],
])('what holds a start is told in words for the person: %s with %s', async (file, text, words) => {
  const root = temporaryFolder()
  writeTree(root, { [`.nuvro/state/${file}`]: text })
  await expect(countStart(root, 'ada')).rejects.toThrow(words)
})

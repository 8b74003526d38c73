import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createGit } from '../../base/process/git'
import { scanLocal } from './scanLocal'

test('what git ignores stays here also where a Mac’s disk composes the name differently', async () => {
  const root = temporaryFolder()
  writeTree(root, { 'Geha\u0308lter.csv': '', 'Entwu\u0308rfe/a.md': '', 'b.md': '' })
  const answer = { ok: true, status: 0, stdout: 'Gehälter.csv\0Entwürfe/\0', stderr: '', error: null }
  const git = { ...createGit(() => process.env), runGit: async () => answer }
  const { files } = await scanLocal(root, { files: new Map(), records: new Map() }, git)
  expect([...files.keys()]).toEqual(['b.md'])
})

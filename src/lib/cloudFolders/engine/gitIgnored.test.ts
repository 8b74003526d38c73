import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createGit } from '../../base/process/git'
import { gitWouldIgnore } from './gitIgnored'
import { scanLocal } from './scanLocal'

const git = createGit(() => process.env)

async function filesIn(root: string, runGit = git.runGit) {
  const { files } = await scanLocal(root, { files: new Map(), records: new Map() }, { ...git, runGit })
  return [...files.keys()]
}

function repository(files: Record<string, string>) {
  const root = temporaryFolder()
  writeTree(root, files)
  const run = (...args: string[]) => execFileSync('git', args, { cwd: root })
  run('init', '-q')
  return { root, run }
}

test('what git ignores stays here also where a Mac’s disk composes the name differently', async () => {
  const root = temporaryFolder()
  writeTree(root, { 'Geha\u0308lter.csv': '', 'Entwu\u0308rfe/a.md': '', 'b.md': '' })
  const answer = { ok: true, status: 0, stdout: 'Gehälter.csv\0Entwürfe/\0', stderr: '', error: null }
  expect(await filesIn(root, async () => answer)).toEqual(['b.md'])
})

test.each([
  ['is damaged', { '.git/index': 'not one', '.git/info/exclude': 'private.md', 'app/private.md': '' }],
  ['has lost its HEAD', { '.git/HEAD': '' }],
  ['only holds other work trees', { '.git/config': '[core]\nbare = true' }],
  ['was left behind by a copy', { '.git': 'gitdir: ../elsewhere' }],
])('ignored files stay here also where the repository %s', async (_, harm) => {
  const { root } = repository({ '.gitignore': '*.log', 'app/a.log': '', 'app/b.md': '' })
  if ('.git' in harm) rmSync(join(root, '.git'), { recursive: true })
  writeTree(root, harm)
  expect(await filesIn(join(root, 'app'))).toEqual(['b.md'])
})

test('what git would ignore doesn’t come down, whatever else is only in the cloud', async () => {
  const { root, run } = repository({ '.gitignore': '*.log\nGehälter.csv' })
  // A submodule that isn't checked out here.
  run('update-index', '--add', '--cacheinfo', `160000,${'1'.repeat(40)},sub`)
  const paths = ['a.log', 'b.md', 'sub/a.md', 'Geha\u0308lter.csv']
  expect([...(await gitWouldIgnore(git, root, [''], paths))]).toEqual(['a.log', 'Gehälter.csv'])
})

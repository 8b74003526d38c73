import { chmodSync, mkdirSync, readdirSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createLocalFleetStore } from './recoveryStore'
import { readLocalArtifact, writeLocalArtifact } from './resultFiles'

test('the store keeps its records private, and follows no link', async () => {
  const [folder, outside] = [temporaryFolder(), temporaryFolder()]
  const store = createLocalFleetStore(folder)
  expect(await store.load('key')).toBeNull()
  await store.save('key', { version: 1 })
  const file = join(folder, readdirSync(folder)[0]!)
  for (const path of [folder, file]) chmodSync(path, 0o755)
  expect(await store.load('key')).toEqual({ version: 1 })
  expect([folder, file].map(path => statSync(path).mode & 0o777)).toEqual([0o700, 0o600])

  writeFileSync(file, ' '.repeat(2 * 1024 * 1024 + 1))
  await expect(store.load('key')).rejects.toThrow('Fleet recovery record is invalid.')
  rmSync(file)
  writeFileSync(join(outside, 'record'), '{}')
  symlinkSync(join(outside, 'record'), file)
  await expect(store.load('key')).rejects.toThrow()
  symlinkSync(folder, join(outside, 'link'))
  await expect(createLocalFleetStore(join(outside, 'link')).save('key', {})).rejects.toThrow(
    'must be a local directory',
  )
})

test('a result is written once', async () => {
  const result = { projectPath: temporaryFolder(), relativePath: 'nuvro/local-results/a.md' }
  for (const content of ['first', 'first']) await writeLocalArtifact({ ...result, content })
  await expect(writeLocalArtifact({ ...result, content: 'second' })).rejects.toThrow('EEXIST')
  expect(await readLocalArtifact(result)).toBe('first')
  expect(readdirSync(join(result.projectPath, 'nuvro/local-results'))).toEqual(['a.md'])
})

test.each([
  ['nuvro/local-results/a.txt', 'Invalid local result path.'],
  ['nuvro/local-results/a..md', 'Invalid local result path.'],
  ['nuvro/team/a.md', 'Invalid local result path.'],
  ['nuvro/local-results/a.md', 'Local result folders must not be symbolic links.'],
])('%s is not written where the folder is a link', async (relativePath, refusal) => {
  const [projectPath, outside] = [temporaryFolder(), temporaryFolder()]
  mkdirSync(join(projectPath, 'nuvro'))
  symlinkSync(outside, join(projectPath, 'nuvro/local-results'))
  await expect(writeLocalArtifact({ projectPath, relativePath, content: 'x' })).rejects.toThrow(refusal)
  expect(readdirSync(outside)).toEqual([])
})

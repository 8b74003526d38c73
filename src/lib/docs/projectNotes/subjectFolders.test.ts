import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { listProjectMemberFileSummaries, listProjectNuvroDirs } from './subjectFolders'

test('members are listed without the archive, and their files with the main documents first', async () => {
  const root = temporaryFolder()
  for (const folder of ['ann/logs', 'ann/research', '_archive', '.git', 'Bo'])
    mkdirSync(join(root, 'nuvro/team', folder), { recursive: true })
  for (const file of ['now.md', 'MEMBER.md', 'notes.md', '.lock'])
    writeFileSync(join(root, 'nuvro/team/ann', file), '')
  expect(await listProjectNuvroDirs(root, 'team')).toEqual(['Bo', 'ann'])
  expect(await listProjectNuvroDirs(root, 'features')).toEqual([])
  const files = await listProjectMemberFileSummaries(root, 'ann')
  expect(files.map(({ name }) => name)).toEqual(['MEMBER.md', 'now.md', 'logs', 'research', 'notes.md'])
})

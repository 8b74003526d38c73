import { link } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { readTree, writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { hashFile } from './listing'
import { installRevision } from './revisions'

vi.mock('node:fs/promises', async original => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, link: vi.fn(fs.link) }
})

test('on a disk without hard links a file keeps its name and its text', async () => {
  vi.mocked(link).mockRejectedValue(Object.assign(new Error('link'), { code: 'EPERM' }))
  const root = temporaryFolder()
  writeTree(root, { 'plan.txt': 'Mine', 'plan.pending': 'From the cloud' })
  const target = join(root, 'plan.txt')
  await expect(installRevision(join(root, 'plan.pending'), target, await hashFile(target))).rejects.toThrow(
    'This disk can’t hold a Cloud Folder',
  )
  expect(readTree(root)).toEqual({ 'plan.txt': 'Mine', 'plan.pending': 'From the cloud' })
})

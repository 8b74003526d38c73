import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { canonicalPath } from './canonicalPath'

function folderWithLinks(links: Record<string, string>) {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'real/deep'), { recursive: true })
  writeFileSync(join(folder, 'file'), '')
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(folder, name))
  return folder
}

test.each([
  ['through a link', 'link/new/file', 'real/deep/new/file'],
  ['up from where a link leads', 'link/../x', 'real/x'],
  ['to a link to nothing', 'dangling', 'no/such'],
  ['back out of what is missing', 'missing/deeper/../../link/x', 'real/deep/x'],
  ['below a file', 'file/x', 'file/x'],
  ['over a name with a backslash', 'a\\b/x', 'real/x'],
])('a path %s', async (_, path, target) => {
  const folder = folderWithLinks({ link: 'real/deep', dangling: 'no/such', 'a\\b': 'real' })
  expect(await canonicalPath(join(folder, '/') + path)).toBe(join(folder, target))
})

test('39 links are followed, and no more', async () => {
  const links = Array.from({ length: 40 }, (_, n) => [`${n}`, n === 0 ? 'real' : `${n - 1}`])
  const folder = folderWithLinks(Object.fromEntries(links))
  expect(await canonicalPath(join(folder, '38'))).toBe(join(folder, 'real'))
  await expect(canonicalPath(join(folder, '39'))).rejects.toMatchObject({ code: 'ELOOP' })
})

import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { walkJsonFiles } from './walkJsonFiles'

test('lists JSON files of any depth, up to the limit, and nothing hidden or linked', async () => {
  const root = temporaryFolder()
  mkdirSync(join(root, 'day'))
  for (const file of ['a.json', 'day/b.json', 'day/c.json', '.d.json', 'E.JSON'])
    writeFileSync(join(root, file), '')
  symlinkSync(join(root, 'day'), join(root, 'link'))
  symlinkSync(join(root, 'a.json'), join(root, 'link.json'))
  const files = await walkJsonFiles(root)
  expect(files.map(file => relative(root, file)).sort()).toEqual(['a.json', 'day/b.json', 'day/c.json'])
  expect(await walkJsonFiles(root, 2)).toHaveLength(2)
  expect(await walkJsonFiles(join(root, 'missing'))).toEqual([])
})

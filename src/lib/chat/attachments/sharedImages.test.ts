import { mkdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { createSharedImages } from './sharedImages'

test('a record that could not be read for a while keeps its pictures', async () => {
  const file = join(temporaryFolder(), 'shared-images.json')
  const { rememberSharedImages } = createSharedImages(file, createFileQueue().queueFileWrite)
  mkdirSync(file)
  await rememberSharedImages(['/new.png'])
  rmdirSync(file)
  writeFileSync(file, '["/old.png"]')
  await rememberSharedImages(['/newest.png'])
  expect(JSON.parse(readFileSync(file, 'utf8')).sort()).toEqual(['/new.png', '/newest.png', '/old.png'])
})

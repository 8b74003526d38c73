import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from './fileQueue'

test('operations on one path run in order, one at a time, and never inside the queueing call', async () => {
  const { queueFileOperation } = createFileQueue()
  const file = join(temporaryFolder(), 'new/folder/notes.json')
  const steps: string[] = []
  let otherFileIsDone = () => {}
  const otherFile = new Promise<void>(resolve => {
    otherFileIsDone = resolve
  })
  const slow = queueFileOperation(file, async () => {
    steps.push('slow begins')
    // Would never end if paths waited for each other.
    await otherFile
    steps.push('slow ends')
    throw new Error('disk full')
  })
  const next = queueFileOperation(file, async () => steps.push('next'))
  const other = queueFileOperation(`${file}.other`, async () => otherFileIsDone())
  expect(steps).toEqual([])
  await Promise.all([slow, next, other])
  expect(steps).toEqual(['slow begins', 'slow ends', 'next'])
})

test('a write replaces the file whole, keeps its mode and leaves nothing beside it', async () => {
  const { queueFileWrite } = createFileQueue()
  const folder = temporaryFolder()
  const file = join(folder, 'secret.json')
  writeFileSync(file, 'a much longer old text', { mode: 0o600 })
  queueFileWrite(file, 'first')
  await queueFileWrite(file, 'second')
  expect(readFileSync(file, 'utf8')).toBe('second')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(readdirSync(folder)).toEqual(['secret.json'])
})

test('an operation whose folder cannot be made is left out, and the queue goes on', async () => {
  const { queueFileOperation } = createFileQueue()
  const folder = temporaryFolder()
  writeFileSync(join(folder, 'file'), '')
  let ran = false
  await queueFileOperation(join(folder, 'file/below.json'), async () => {
    ran = true
  })
  expect(ran).toBe(false)
})

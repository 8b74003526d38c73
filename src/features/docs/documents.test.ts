import { linkSync, readdirSync, renameSync, rmSync, statSync, truncateSync, writeSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { documentsAtWork } from '../../../test/support/documentsAtWork'
import { versionsToDrop } from '../../lib/docs/versions/versionFolder'

test('a save keeps what it replaces, in the same file, and the history follows a rename', async () => {
  const { tarquen, at, read, history } = documentsAtWork({})
  await tarquen.writeFile(at('a.md'), 'the first')
  const { ino } = statSync(at('a.md'))
  expect(await tarquen.writeFile(at('a.md'), 'twö', 'the first')).toEqual({ ok: true })
  await tarquen.writeFile(at('a.md'), 'twö', 'twö')
  await tarquen.keepMarkdownDraft(at('a.md'), 'three')
  await tarquen.renameDoc(at('a.md'), 'b')
  expect([read('b.md'), statSync(at('b.md')).ino]).toEqual(['twö', ino])
  expect(await history('b.md')).toEqual(['draft: three', 'the first'])
  expect(await tarquen.markdownVersions(at('b.md'), '../x')).toEqual({ error: 'Invalid version.' })
  expect((await tarquen.writeFile(at('a.md'), 'x', 'twö')).error).toContain('ENOENT')
})

test('of two saves from the same text one wins, also through two names of the file', async () => {
  const { tarquen, at, read, history } = documentsAtWork({ 'a.md': 'old' })
  linkSync(at('a.md'), at('b.md'))
  const answers = await Promise.all(['a.md', 'b.md'].map(name => tarquen.writeFile(at(name), name, 'old')))
  expect(answers).toContainEqual({ ok: true })
  expect(answers).toContainEqual({ ok: false, diskContent: read('a.md') })
  expect(await history('a.md')).toEqual(['old'])
})

test('a document is left alone when its old text cannot be kept', async () => {
  const { tarquen, at, read } = documentsAtWork({
    'a.md': 'old',
    '../../data/markdown-versions': 'in the way',
  })
  expect([(await tarquen.writeFile(at('a.md'), 'new')).ok, read('a.md')]).toEqual([false, 'old'])
})

test('a save that the disk cuts short leaves the old text, and trying again adds no version', async () => {
  const { tarquen, at, read, history } = documentsAtWork({ 'a.md': 'the old text' })
  const handle = await open(at('a.md'), 'r+')
  const write = vi.spyOn(Object.getPrototypeOf(handle), 'write')
  onTestFinished(() => write.mockRestore())
  for (const text of ['a new text', 'a newer text']) {
    write.mockImplementationOnce(async () => {
      writeSync(handle.fd, 'a new', 0)
      throw new Error('ENOSPC')
    })
    expect(await tarquen.writeFile(at('a.md'), text, 'the old text')).toEqual({ ok: false, error: 'ENOSPC' })
  }
  await handle.close()
  expect([read('a.md'), await history('a.md')]).toEqual(['the old text', ['the old text']])
})

test('a version that has lost its end is not offered as the earlier text', async () => {
  const { tarquen, at, data } = documentsAtWork({ 'a.md': 'the old text' })
  await tarquen.writeFile(at('a.md'), 'new')
  const kept = readdirSync(data, { recursive: true, withFileTypes: true }).find(entry => entry.isFile())!
  truncateSync(join(kept.parentPath, kept.name), 3)
  expect(await tarquen.markdownVersions(at('a.md'), kept.name)).toEqual({ error: 'This version is damaged.' })
})

const MB = 1024 * 1024
test.each([
  ['25 of one day', { count: 25, hoursApart: 0.1, bytes: 9 }, [20, 21, 22, 23]],
  ['6 of 10 MB', { count: 6, hoursApart: 1, bytes: 10 * MB }, [4]],
  ['two a day of 16 MB', { count: 16, hoursApart: 12, bytes: 16 * MB }, [4, 6, 8, 10, 12, 14, 15]],
])('which versions go, counted from the newest: %s', (_case, { count, hoursApart, bytes }, dropped) => {
  const names = Array.from(
    { length: count },
    (_, age) => `${Date.UTC(2026, 0, 20, 20) - age * hoursApart * 3_600_000}-${bytes}-x`,
  )
  expect(versionsToDrop(names).map(name => names.indexOf(name))).toEqual(dropped)
})

test('25 saves leave the newest 20 versions, the first, and a draft', async () => {
  const { tarquen, at, history } = documentsAtWork({ 'a.md': '0' })
  await tarquen.writeFile(at('a.md'), '1')
  await tarquen.keepMarkdownDraft(at('a.md'), 'never saved')
  for (let save = 2; save <= 25; save++) await tarquen.writeFile(at('a.md'), `${save}`)
  const texts = await history('a.md')
  expect(texts).toContain('draft: never saved')
  expect([texts[0], texts[19], texts.at(-1), texts.length < 25]).toEqual(['24', '5', '0', true])
})

test.each([
  ['a/b:c', undefined, 'a-b-c.md'],
  [' ...x.MDX ', undefined, 'x.MDX'],
  ['a', undefined, 'a.md'],
  ['A', undefined, 'A.md'],
  ['taken', 'a file with that name already exists', 'a.md'],
  ['..', 'empty name', 'a.md'],
])('renaming to "%s"', async (name, error, result) => {
  const { tarquen, at, read } = documentsAtWork({ 'a.md': 'mine', 'taken.md': 'theirs' })
  expect((await tarquen.renameDoc(at('a.md'), name)).error).toBe(error)
  expect([readdirSync(at('.')).filter(file => file !== 'taken.md'), read('taken.md')]).toEqual([
    [result],
    'theirs',
  ])
})

test('a document can be given its own name, typed with other accents than on a Mac’s disk', async () => {
  const { tarquen, at } = documentsAtWork({ 'u\u0308.md': '' })
  // As on such a disk, both names lead to the one file.
  linkSync(at('u\u0308.md'), at('ü.md'))
  expect((await tarquen.renameDoc(at('u\u0308.md'), 'ü')).error).toBe(undefined)
})

test('the watch outlasts editors that save by renaming, and is on the last document asked for', async () => {
  const { tarquen, at, write } = documentsAtWork({ 'a.md': '', 'b.md': '' })
  const heard: string[] = []
  tarquen.onDocChanged(({ path }) => heard.push(path))
  await Promise.all([tarquen.watchDoc(at('b.md')), tarquen.watchDoc(at('a.md'))])
  write('b.md', 'not watched')
  for (const count of [1, 2]) {
    write('new', `${count}`)
    renameSync(at('new'), at('a.md'))
    await expect.poll(() => heard.length).toBe(count)
  }
  rmSync(at('a.md'))
  await expect.poll(() => heard).toEqual(Array(3).fill(at('a.md')))
})

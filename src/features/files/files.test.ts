import { chmodSync, existsSync, symlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import { documentsAtWork } from '../../../test/support/documentsAtWork'

test.each([
  ['a.bin', 19_999, { content: 'x'.repeat(19_999) }],
  ['a.bin', 20_000, { binary: true, content: '[binary file]' }],
  ['a.log', 200_001, { truncated: true, content: '[file too large — over 200KB]' }],
  ['a.MD', 200_001, { ext: 'md', content: 'x'.repeat(200_001) }],
  ['a.md', 16_777_217, { error: 'Markdown documents can be up to 16 MB.' }],
  ['.env', 1, { error: 'path not allowed' }],
  ['../beside.txt', 1, { error: 'path not allowed' }],
])('reading %s of %i bytes', async (file, size, answer) => {
  const { tarquen, at } = documentsAtWork({ [file]: 'x'.repeat(size) })
  expect(await tarquen.readFile(at(file))).toMatchObject(answer)
})

test('a project and the folders above it are listed, and nothing beside them', async () => {
  const { tarquen, at } = documentsAtWork({
    'b.md': '',
    'z/a.md': '',
    '.env': '',
    '.claude/a': '',
    '../other/in/a': '',
  })
  symlinkSync(at('../other/in'), at('link'))
  const names = async (path: string) => {
    const { files, error } = await tarquen.listDir(path)
    return error ?? files.map(({ name, isDir }) => name + (isDir ? '/' : '')).join(' ')
  }
  expect(await names(at('.'))).toBe('.claude/ z/ b.md link')
  expect(await names(at('..'))).toBe('other/ project/')
  for (const path of [at('../other'), at('link'), `${at('link')}/..`, '/'])
    expect(await names(path)).toBe('path not allowed')
})

test('the walk leaves out what is built, hidden or too deep, and says when it stopped early', async () => {
  const deepest = `${'d/'.repeat(10)}a.md`
  const files = [
    'b.mdx',
    'a.txt',
    '.nuvro/a.md',
    '.secret/a.md',
    'node_modules/a.md',
    deepest,
    `d/${deepest}`,
  ]
  const { tarquen, at, write } = documentsAtWork(Object.fromEntries(files.map(file => [file, ''])))
  const listed = await tarquen.listMarkdownFiles(at('.'))
  expect([listed.files.map(({ rel }) => rel), listed.truncated]).toEqual([
    ['.nuvro/a.md', 'b.mdx', deepest],
    false,
  ])

  for (let number = 0; number < 4000; number++) write(`many/${number}.txt`, '')
  const all = await tarquen.listMarkdownFiles(at('.'), { all: true })
  expect([all.files.length, all.truncated]).toEqual([4000, true])
  expect((await tarquen.listMarkdownFiles(at('many'), { all: true })).truncated).toBe(false)
})

test('files are written and deleted only where that is allowed, and a failed write says so', async () => {
  const { tarquen, at, read } = documentsAtWork({ 'a.txt': 'old', '../beside.txt': '' })
  expect([await tarquen.writeFile(at('new/a.txt'), 'new'), read('new/a.txt')]).toEqual([{ ok: true }, 'new'])
  // Its name is possible, that of the temporary file beside it isn't.
  expect(await tarquen.writeFile(at('n'.repeat(250)), 'x')).toMatchObject({ ok: false })
  for (const [path, error] of [
    ['new', 'not a file'],
    ['.git/config', 'path not allowed'],
    ['../beside.txt', 'path not allowed'],
    ['../beside.md', 'path not allowed'],
  ] as const) {
    expect(await tarquen.writeFile(at(path), 'x')).toEqual({ ok: false, error })
    expect(await tarquen.deleteFile(at(path))).toEqual({ ok: false, error })
  }
  expect([await tarquen.deleteFile(at('a.txt')), existsSync(at('a.txt'))]).toEqual([{ ok: true }, false])
})

// Nothing is locked to root.
test.skipIf(process.getuid?.() === 0)('a file that is locked against writing stays as it is', async () => {
  const { tarquen, at, read } = documentsAtWork({ 'a.txt': 'old', 'a.md': 'old' })
  for (const name of ['a.txt', 'a.md']) {
    chmodSync(at(name), 0o444)
    expect(await tarquen.writeFile(at(name), 'new')).toMatchObject({ ok: false })
    expect(read(name)).toBe('old')
  }
})

test.each([
  ['in/a.PDF', { ok: true, base64: btoa('%PDF'), sizeBytes: 4 }],
  ['in/a.txt', { error: 'not a document preview file' }],
  ['a.pdf', { error: 'path outside project root' }],
])('the preview of %s', async (file, answer) => {
  const { tarquen, at } = documentsAtWork({ [file]: '%PDF' })
  expect(await tarquen.readPdfFile(at(file), at('in'))).toMatchObject(answer)
})

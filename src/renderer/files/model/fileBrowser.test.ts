import { chmodSync, readdirSync, rmSync, statSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { documentsAtWork } from '../../../../test/support/documentsAtWork'
import { editedText, shownText } from './editedText'
import { createFileBrowser } from './fileBrowser'
import { treeRows } from './folderTree'
import { createUnsavedEdits } from './unsavedEdits'

function browse(files: Record<string, string>, change: (real: Bridge) => Partial<Bridge> = () => ({})) {
  const disk = documentsAtWork(files)
  const bridge = { ...disk.tarquen, ...change(disk.tarquen) }
  const browser = createFileBrowser({
    bridge,
    rootPath: `${disk.at('.')}/`,
    unsavedEdits: createUnsavedEdits(),
  })
  const onDisk = () => Object.fromEntries(readdirSync(disk.at('.')).map(name => [name, disk.read(name)]))
  return { ...disk, bridge, browser, onDisk, now: browser.state.getState }
}

test('folders are listed when they are opened; only a failure that somebody waits for is told', async () => {
  const { browser, at } = browse({ 'a/b/c.ts': '', 'gone/x': '', 'z.md': '' })
  const { tree } = browser
  const rows = () => treeRows(tree.state.getState()).map(({ name, depth }) => ' '.repeat(depth) + name)
  await tree.show(browser.rootPath)
  await Promise.all([tree.toggle(at('a')), tree.load(at('a'))])
  expect(rows()).toEqual(['a', ' b', 'gone', 'z.md'])

  rmSync(at('gone'), { recursive: true })
  await tree.load(at('gone'))
  expect(tree.state.getState().treeError).toBeUndefined()
  await tree.toggle(at('gone'))
  expect(tree.state.getState()).toMatchObject({ treeError: expect.any(String), loadingPaths: new Set() })
})

test.each([
  ['untitled', 'untitled.md'],
  ['Notes 24.12', 'Notes 24.12.md'],
  ['NOTES.txt', 'NOTES-2.txt'],
  ['.keep', 'keep.md'],
  ['../up.ts', '-up.ts'],
])('a new file named %s is %s and empties no other', async (draft, name) => {
  const before = { 'notes.txt': 'mine', '.keep': 'hidden' }
  const { browser, onDisk, now, at } = browse(before)
  browser.openNewFile()
  browser.changeNewFile({ draft })
  await browser.createFile()
  expect(onDisk()).toEqual({ ...before, [name]: '' })
  expect(now().file?.path).toBe(at(name))
})

test('a renamed file is the same file, and replaces no other', async () => {
  const { browser, now, at, read } = browse({ 'a.sh': 'x'.repeat(200_001), 'B.txt': 'b' })
  chmodSync(at('a.sh'), 0o755)
  await browser.openFile(at('a.sh'))
  await browser.rename('b.txt')
  expect([now().error, read('B.txt')]).toEqual(['A file with that name already exists', 'b'])
  const { ino, mode } = statSync(at('a.sh'))
  await browser.rename('run.sh')
  expect(statSync(at('run.sh'))).toMatchObject({ ino, mode })
})

test('a rename keeps the newest text, whether it was typed here or written by another', async () => {
  const { browser, onDisk, now, at, write } = browse({ 'a.md': 'one' }, ({ renameDoc }) => ({
    renameDoc(...names) {
      now().file?.session?.onEdited('two, written on')
      return renameDoc(...names)
    },
  }))
  await browser.openFile(at('a.md'))
  now().file?.session?.onEdited('two')
  await browser.rename('b')
  expect(onDisk()).toEqual({ 'b.md': 'two' })
  await now().file?.session?.flush()
  expect(onDisk()).toEqual({ 'b.md': 'two, written on' })
  await browser.rename('c.txt')
  expect(onDisk()).toEqual({ 'c.txt': 'two, written on' })

  browser.edit('three')
  await browser.rename('d.txt')
  expect([onDisk(), now().editorText]).toEqual([{ 'd.txt': 'three' }, 'three'])

  browser.cancelEdit()
  write('d.txt', 'four')
  await browser.rename('e.txt')
  expect(onDisk()).toEqual({ 'e.txt': 'four' })
})

test('edits outlast a failed save and a look at another file', async () => {
  const { browser, now, at } = browse({ 'a.txt': 'a', 'b.txt': 'b' }, () => ({
    writeFile: async () => ({ ok: false, error: 'ENOSPC' }),
  }))
  await browser.openFile(at('a.txt'))
  browser.edit('mine')
  await browser.save()
  expect(now().error).toBe('The disk is full. Free some space and try again.')
  await browser.openFile(at('b.txt'))
  expect(now().editorText).toBeUndefined()
  await browser.openFile(at('a.txt'))
  expect(now().editorText).toBe('mine')
})

test.each(['save', 'rename'] as const)(
  'a %s replaces what another has written only when it is asked for again',
  async act => {
    const { browser, now, at, write, onDisk } = browse({ 'a.txt': 'a' })
    await browser.openFile(at('a.txt'))
    browser.edit('mine')
    write('a.txt', 'theirs')
    await browser.openFile(at('a.txt'))
    await browser[act]('b.txt')
    expect([onDisk(), now().error]).toEqual([
      { 'a.txt': 'theirs' },
      expect.stringContaining('changed on disk'),
    ])
    await browser[act]('b.txt')
    expect([Object.values(onDisk()), now().error]).toEqual([['mine'], undefined])
  },
)

test.each([
  ['\ufeffone\ntwo', 'Xone\ntwo', '\ufeffXone\ntwo'],
  ['one\r\ntwo\nthree', 'one\ntwo\nthree!', 'one\r\ntwo\nthree!'],
  ['one\r\ntwo\r\n', 'one\nnew\ntwo\n', 'one\r\nnew\r\ntwo\r\n'],
  ['a\rb\r\n\r\nc', 'a\nb\n  \nc', 'a\rb\r\n  \r\nc'],
  ['one\n', '', ''],
  ['', 'one\ntwo', 'one\ntwo'],
])('%j edited to %j is saved as %j', (before, typed, saved) => {
  expect(editedText(before, typed)).toBe(saved)
  expect(editedText(before, shownText(before))).toBe(before)
})

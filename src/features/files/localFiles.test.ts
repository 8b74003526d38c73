import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createMainBridge } from '../../../bridge/main'
import { fakeIpc } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { createDocImageReader } from '../../lib/docs/docImages'
import { createApprovedPaths } from '../../lib/security/approvedPaths'
import { createApproveReadPath } from '../../lib/security/fileAccess/approveReadPath'
import { createFileAccess } from '../../lib/security/fileAccess/fileAccess'
import { localFilesFeature } from './localFiles'

function setUp() {
  const home = temporaryFolder()
  const at = (path: string) => join(home, path)
  for (const file of [
    'run.sh',
    'film.MP4',
    '.ssh/notes.txt',
    'deck.pages/x',
    'far.png',
    'doc/a.md',
    'doc/in/a.png',
    'doc/a.bmp',
  ]) {
    mkdirSync(dirname(at(file)), { recursive: true })
    writeFileSync(at(file), 'bytes')
  }
  symlinkSync(at('run.sh'), at('clip.mp4'))
  symlinkSync(at('.ssh/notes.txt'), at('notes.txt'))
  symlinkSync(at('doc/a.md'), at('doc/text.png'))

  const docs = { isMarkdownPath: (path: string) => path.endsWith('.md') }
  const approved = createApprovedPaths({ userDataFolder: at('data') })
  const projects = { readProjectsAsync: async () => [], safeProjectPathAsync: async () => null }
  const neighbours = { projects, docs, members: { isOwnedMemberWorktreePath: async () => false } }
  const fileAccess = createFileAccess({ home, platform: 'linux', env: {}, approved, neighbours })
  const { ipcMain, openPage } = fakeIpc()
  const openPath = vi.fn(async () => '')
  localFilesFeature({
    bridge: createMainBridge(ipcMain),
    fileAccess,
    openPath,
    approveReadPath: createApproveReadPath(approved, at('data'), createFileQueue().queueFileWrite),
    readDocImage: createDocImageReader({ approved, fileAccess, docs }),
  })
  return { at, openPath, ...openPage({ getPathForFile: async ({ name }) => at(name) }) }
}

test.each([
  ['film.MP4', undefined],
  ['run.sh', 'not a file Nuvro opens'],
  ['clip.mp4', 'not a file Nuvro opens'],
  ['notes.txt', 'path not allowed'],
  ['deck.pages', 'not a file'],
  ['gone.pdf', 'file not found'],
])('a link to %s', async (file, error) => {
  const { at, openPath, tarquen } = setUp()
  expect(await tarquen.openLocalFile(at(file))).toEqual(
    error ? { ok: false, error } : { ok: true, path: at(file) },
  )
  expect(openPath).toHaveBeenCalledTimes(error ? 0 : 1)
})

test('a dropped document shows the pictures beside it; a dropped folder shows all of its own', async () => {
  const { at, tarquen } = setUp()
  const drop = (name: string) => tarquen.pathForFile(new File([], name))
  async function shown() {
    const files = ['doc/in/a.png', 'doc/a.bmp', 'doc/text.png', 'far.png']
    const pictures = await Promise.all(files.map(file => tarquen.readDocImage(at(file))))
    return files.filter((_, index) => pictures[index])
  }
  expect([await drop('gone.md'), await shown()]).toEqual(['', []])
  expect([await drop('doc/a.md'), await shown()]).toEqual([at('doc/a.md'), ['doc/in/a.png']])
  expect([await drop('doc'), await shown()]).toEqual([at('doc'), ['doc/in/a.png', 'doc/a.bmp']])
  expect(JSON.parse(readFileSync(at('data/selected-files.json'), 'utf8'))).toEqual([at('doc/a.md')])
})

/** Documents that the person shares with engines, with git and with other editors. */
import { readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { documentsAtWork } from '../../../test/support/documentsAtWork'

type Disk = ReturnType<typeof documentsAtWork>

function replace({ at, write }: Disk, name: string, text: string) {
  write('new', text)
  renameSync(at('new'), at(name))
}

test.each<[string, string, string[], (disk: Disk) => unknown]>([
  ['is replaced by a rename', 'a.md', ['3', '2', '1'], disk => replace(disk, 'a.md', '4')],
  ['is written over', 'a.md', ['3', '2', '1'], ({ write }) => write('a.md', '4')],
  [
    'is replaced twice',
    'a.md',
    ['3', '2', '1'],
    async disk => {
      replace(disk, 'a.md', '4')
      await disk.history('a.md')
      replace(disk, 'a.md', '5')
    },
  ],
  [
    'is checked out under a name that differs in its capitals',
    'A.md',
    ['3', '2', '1'],
    ({ at, write }) => {
      rmSync(at('a.md'))
      write('A.md', '4')
    },
  ],
  ['has a neighbour whose name differs in its capitals', 'A.md', [], ({ write }) => write('A.md', '4')],
  [
    'was moved, and has a successor',
    'a.md',
    [],
    async ({ tarquen, at, write }) => {
      await tarquen.renameDoc(at('a.md'), 'b')
      write('a.md', '4')
    },
  ],
  [
    'was moved by another program, and has a successor',
    'a.md',
    [],
    ({ at, write }) => {
      renameSync(at('a.md'), at('b.md'))
      write('a.md', '4')
    },
  ],
  [
    'was moved far away by another program before its disk got another number, and has a successor',
    'far/a.md',
    ['3', '2', '1'],
    async ({ at, write, data, history }) => {
      write('far/b.md', '')
      renameSync(at('a.md'), at('far/a.md'))
      write('a.md', '4')
      await history('a.md')
      const versions = join(data, 'markdown-versions')
      for (const name of readdirSync(versions))
        if (name !== 'paths') renameSync(join(versions, name), join(versions, `9${name}`))
    },
  ],
  [
    'was moved far away by another program, and has a successor that was made here',
    'a.md',
    [],
    ({ at, tarquen }) => {
      renameSync(at('a.md'), at('../a.md'))
      return tarquen.writeFile(at('a.md'), '')
    },
  ],
  [
    'was deleted, and has a successor',
    'a.md',
    [],
    async ({ tarquen, at, write }) => {
      await tarquen.deleteFile(at('a.md'))
      write('a.md', '4')
    },
  ],
])('the history of a document that %s', async (_what, name, texts, happens) => {
  const disk = documentsAtWork({ 'a.md': '1' })
  for (const text of ['2', '3']) await disk.tarquen.writeFile(disk.at('a.md'), text)
  await happens(disk)
  expect(await disk.history(name)).toEqual(texts)
})

test('a document in another encoding can be read, and neither its bytes nor its versions change', async () => {
  for (const encoding of ['latin1', 'utf16le'] as const) {
    const bytes = Buffer.from('# Größe\n', encoding)
    const { tarquen, at, history, store } = documentsAtWork({ 'a.md': bytes })
    const { content, readOnly } = await tarquen.readFile(at('a.md'))
    expect([content, readOnly]).toEqual(['# Größe\n', expect.stringContaining('UTF-8')])
    expect(await tarquen.openDocByPath(at('a.md'))).toMatchObject({ ok: true, content, readOnly })
    for (const expected of [content, undefined])
      expect(await tarquen.writeFile(at('a.md'), '# New\n', expected)).toEqual({ ok: false, error: readOnly })
    await expect(store.changeMarkdown(at('a.md'), () => '# New\n')).rejects.toThrow(readOnly)
    expect([readFileSync(at('a.md')), await history('a.md')]).toEqual([bytes, []])
  }
})

test('of what the person saves and the application changes at the same time nothing is lost', async () => {
  const { tarquen, at, read, store } = documentsAtWork({ 'a.md': '' })
  // Saves of one path queue up. By a second path, only comparing the text keeps both changes.
  symlinkSync(at('.'), at('../link'))
  let saved = ''
  async function write(line: string): Promise<void> {
    const answer = await tarquen.writeFile(at('a.md'), `${saved}${line}\n`, saved)
    if (answer.ok) saved += `${line}\n`
    else {
      saved = answer.diskContent!
      await write(line)
    }
  }
  const rounds = Array.from({ length: 20 }, (_, round) => round)
  await Promise.all([
    (async () => {
      for (const round of rounds) await write(`person ${round}`)
    })(),
    ...rounds.map(round => store.changeMarkdown(at('../link/a.md'), text => `${text}engine ${round}\n`)),
  ])
  const expected = ['person', 'engine'].flatMap(who => rounds.map(round => `${who} ${round}`))
  expect(read('a.md').trim().split('\n').sort()).toEqual(expected.sort())
})

test('a save that is cut off leaves nothing of a longer text behind the new one', async () => {
  const { tarquen, at, read } = documentsAtWork({ 'a.md': 'A long old text.\n' })
  const handle = await open(at('a.md'))
  const truncate = vi.spyOn(Object.getPrototypeOf(handle), 'truncate')
  onTestFinished(() => truncate.mockRestore())
  await handle.close()
  let seen = ''
  truncate.mockImplementationOnce(async () => {
    seen = read('a.md')
  })
  await tarquen.writeFile(at('a.md'), 'New.\n')
  expect(seen.trim()).toBe('New.')
})

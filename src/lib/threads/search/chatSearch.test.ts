import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createChatSearchIndex } from './chatSearchIndex'
import { buildSnippet } from './snippet'

function savedChats() {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'p1'))
  const fileOf = (id: string) => join(folder, 'p1', `${id}.json`)
  const save = (id: string, texts: string[], fields = {}) => {
    const messages = texts.map((text, at) => ({ id: `m${at}`, role: at % 2 ? 'assistant' : 'user', text }))
    writeFileSync(fileOf(id), JSON.stringify({ id, title: 'Chat', messages, ...fields }))
  }
  const index = createChatSearchIndex(folder)
  const find = async (query: string, limit?: number) =>
    (await index.search(query, { limit })).results.map(hit => `${hit.threadId} ${hit.role}: ${hit.snippet}`)
  return { folder, index, fileOf, save, find }
}

test.each([
  ['lease', undefined, ['new title: Lease of the barn', 'old assistant: Both LEASES end']],
  ['lease', -5, ['new title: Lease of the barn']],
  ['signed lease', undefined, ['old user: The lease is signed']],
  ['signed end', undefined, []],
  ['b', undefined, []],
  ['b e', undefined, ['old assistant: Both LEASES end']],
])('the search for "%s" (limit %s)', async (query, limit, expected) => {
  const { save, find } = savedChats()
  save('old', ['The lease is signed', 'Both\n  LEASES end'], { updatedAt: 1 })
  save('new', [], { title: 'Lease of the barn', updatedAt: 2, archivedAt: 3 })
  save('inside', ['A release', 'élease'])
  save('retired', ['lease'], { memberArchiveId: 'a1' })
  save('greeting', [], { messages: [null, { id: 'welcome', role: 'assistant', text: 'lease' }] })
  expect(await find(query, limit)).toEqual(expected)
})

test('only changed chats are read again; a broken one keeps its words and a deleted one goes', async () => {
  const { index, fileOf, save, find } = savedChats()
  save('one', ['barn'])
  save('two', ['field'])
  expect(await index.refresh()).toEqual({ scanned: 2, reread: 2 })
  save('one', ['barn door'])
  expect(await index.refresh()).toEqual({ scanned: 2, reread: 1 })
  writeFileSync(fileOf('one'), '{"id":')
  rmSync(fileOf('two'))
  expect([await find('door'), await find('field')]).toEqual([['one user: barn door'], []])
})

test('a start reads no chat again, unless the index is lost', async () => {
  const { folder, index, save } = savedChats()
  save('one', ['the barn-door is “open”, see c++'])
  await index.refresh()
  const afterStart = createChatSearchIndex(folder)
  expect(await afterStart.refresh()).toEqual({ scanned: 1, reread: 0 })
  for (const query of ['door', '“op', 'c++'])
    expect((await afterStart.search(query)).results).toMatchObject([{ threadId: 'one' }])
  for (const name of readdirSync(folder))
    if (name.endsWith('.sqlite')) writeFileSync(join(folder, name), 'x'.repeat(9999))
  expect((await createChatSearchIndex(folder).search('door')).results).toHaveLength(1)
})

test('chats are found also where the database could not be compiled', async () => {
  const { folder, save } = savedChats()
  save('old', ['the barn'], { updatedAt: 1 })
  save('new', ['a barn door'], { updatedAt: 2 })
  vi.resetModules()
  vi.doMock('better-sqlite3', () => ({
    default: class {
      constructor() {
        throw new Error('Could not locate the bindings file.')
      }
    },
  }))
  const { createChatSearchIndex } = await import('./chatSearchIndex')
  const { results } = await createChatSearchIndex(folder).search('barn')
  expect(results).toMatchObject([{ threadId: 'new' }, { threadId: 'old' }])
})

test('a snippet is whole words around the hit, with overlapping terms marked once', () => {
  const text = `${'before '.repeat(30)}leases ${'after '.repeat(40)}end`
  const { snippet, highlights } = buildSnippet(text, ['lease', 'leases'])
  expect(snippet).toMatch(/^…(before ){5}leases( after)+…$/)
  expect(highlights.map(range => snippet.slice(...range))).toEqual(['leases'])
  expect(buildSnippet(text, ['end']).snippet).toMatch(/^…(after ){22}end$/)
})

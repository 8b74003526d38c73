import { mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { createBrowserBookmarksStore } from './bookmarksStore'
import { readChromeBookmarks } from './chromeBookmarks'
import { createBrowserHistoryStore } from './historyStore'
import { createSessionFile } from './sessionFile'
import { createBrowserZoomStore } from './zoomStore'

const page = (name: unknown) => `https://garden.example/${name}`

function storeFile(content?: string) {
  const folder = temporaryFolder()
  const filePath = join(folder, 'store')
  if (content !== undefined) writeFileSync(filePath, content)
  return { folder, filePath, files: createFileQueue() }
}

const readSeeds = async () => Array.from({ length: 30 }, (_, at) => ({ url: page(at), title: '' }))

test('history merges a reload, survives a torn line and drops the oldest visits', async () => {
  const file = { ...storeFile(`{"url":"${page('a')}"}\n{"url":`), maxEntries: 3 }
  const history = createBrowserHistoryStore(file)
  await Promise.all([history.record(page('b'), '', 1), history.record(page('b'), '', 2)])
  expect(await history.record('about:blank')).toBe(false)
  for (const title of ['Beans', 'Later']) await history.noteTitle(page('b'), title)
  expect(await history.list(1)).toEqual([{ url: page('b'), title: 'Beans', ts: 2 }])
  expect(await createBrowserHistoryStore(file).list()).toHaveLength(2)

  await Promise.all([history.record(page('a')), history.record(page('c'))])
  const lines = readFileSync(file.filePath, 'utf8').trim().split('\n')
  expect(lines.map(line => JSON.parse(line).url)).toEqual(['b', 'a', 'c'].map(page))
  expect(await history.list(-1)).toEqual([])
})

test('bookmarks are seeded once, keep their place and have a limit', async () => {
  const file = { ...storeFile(), readSeeds, maxItems: 25 }
  const bookmarks = createBrowserBookmarksStore(file)
  await bookmarks.seedBrowserBookmarks()
  const wanted = [page('new'), page('more'), 'garden.example', page(0)]
  expect(await Promise.all(wanted.map(url => bookmarks.add({ url, title: 'Named' })))).toEqual([
    { ok: true },
    { ok: false, reason: 'bookmark_cap' },
    { ok: false, reason: 'bad_url' },
    { ok: true },
  ])
  expect([await bookmarks.remove(page(1)), await bookmarks.remove(page(1))]).toEqual([true, false])

  const nextStart = createBrowserBookmarksStore(file)
  await nextStart.seedBrowserBookmarks()
  const kept = await nextStart.list()
  expect([kept.length, kept[0]?.title, kept.at(-1)?.url]).toEqual([24, 'Named', page('new')])
})

test('broken bookmarks are set aside and not seeded over; one that cannot be saved is not told as saved', async () => {
  const file = storeFile('[{"url":')
  const bookmarks = createBrowserBookmarksStore({ ...file, readSeeds })
  await bookmarks.seedBrowserBookmarks()
  expect(readdirSync(file.folder).map(name => readFileSync(join(file.folder, name), 'utf8'))).toEqual([
    '[{"url":',
  ])
  mkdirSync(file.filePath)
  await expect(bookmarks.add({ url: page('a') })).rejects.toThrow()
  expect(await bookmarks.list()).toEqual([])
})

test('only sound zoom factors are read, and two windows save theirs beside each other', async () => {
  const file = storeFile('{"https://a.example":1.5,"https://b.example":7,"file://":2,"http://c.example":0}')
  const zoom = createBrowserZoomStore(file)
  expect([...zoom.load()]).toEqual([['https://a.example', 1.5]])
  await Promise.all([zoom.save('https://b.example', 2), zoom.save('https://c.example', 3)])
  await zoom.save('https://b.example', 1)
  expect(Object.fromEntries(zoom.load())).toEqual({ 'https://a.example': 1.5, 'https://c.example': 3 })
})

test('what can’t be read for a moment isn’t taken for empty, nor replaced', async () => {
  const file = storeFile()
  mkdirSync(file.filePath)
  const [zoom, sessionFile] = [createBrowserZoomStore(file), createSessionFile(file)]
  const { takeSession, onSessionChange } = sessionFile.take()
  expect([zoom.load().size, takeSession?.()]).toEqual([0, undefined])

  rmdirSync(file.filePath)
  const saved = { tabs: [{ url: page('a') }] }
  writeFileSync(file.filePath, JSON.stringify(saved))
  onSessionChange?.({ version: 1, tabs: [], activeIndex: 0 })
  await sessionFile.flush()
  expect([takeSession?.(), takeSession?.()]).toEqual([saved, undefined])
})

test('only the first surface restores and saves the session, and a quit does not lose its last change', async () => {
  const file = storeFile('{"tabs":[]}')
  const sessionFile = createSessionFile(file)
  const first = sessionFile.take()
  expect([first.takeSession?.(), sessionFile.take()]).toEqual([{ tabs: [] }, {}])
  first.onSessionChange?.({ version: 1, tabs: [{ url: page('a') }], activeIndex: 0 })
  await sessionFile.flush()
  expect(JSON.parse(readFileSync(file.filePath, 'utf8'))).toMatchObject({ tabs: [{ url: page('a') }] })
})

test('Chrome bookmarks come in the order of profiles and trees, each web address once', async () => {
  const place = { homeDir: temporaryFolder(), platform: 'darwin' } as const
  expect(await readChromeBookmarks(place)).toMatchObject({ ok: false, reason: 'not_found' })
  const link = (name: string, url = page(name)) => ({ type: 'url', name, url })
  const profiles = {
    'Profile 2': { synced: link(' ', 'https://www.seeds.example:8/') },
    'Profile 10': { other: link('ten') },
    Default: {
      other: { children: [link('c'), link('again', page('a')), link('script', 'javascript:a.b')] },
      bookmark_bar: { children: [{ children: [link('a')] }, link('b')] },
    },
  }
  for (const [name, roots] of Object.entries(profiles)) {
    const folder = join(place.homeDir, 'Library/Application Support/Google/Chrome', name)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'Bookmarks'), JSON.stringify({ roots }))
  }
  const { bookmarks } = await readChromeBookmarks(place)
  expect(bookmarks.map(({ title }) => title)).toEqual(['a', 'b', 'c', 'ten', 'seeds.example:8'])
})

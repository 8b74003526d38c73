import { renameSync, rmSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { createMainBridge } from '../../../../bridge/main'
import { documentsAtWork } from '../../../../test/support/documentsAtWork'
import { fakeIpc } from '../../../../test/support/fakeIpc'
import { publishingAtWork } from '../../../../test/support/publishingAtWork'
import { createDocumentSession } from '../documentSession'
import { createPublication } from './publication'

/** A published document that was edited on the web since. */
async function behindTheWeb() {
  const disk = documentsAtWork({ 'a.md': 'Mine' })
  const { tarquen: web, backend, storedLinks } = await publishingAtWork()
  const path = disk.at('a.md')
  await web.publishDoc({ html: '<p>', sourcePath: path })
  const source = { source_md: 'Web', updated_at: '2999-01-01T00:00:00Z' }
  backend.next(`GET /api/apps/${storedLinks()[path].appId}/source`, source, source)

  const writeFile = vi.fn(disk.tarquen.writeFile)
  const session = createDocumentSession({
    bridge: { ...disk.tarquen, writeFile },
    path,
    text: 'Mine',
    onRenamed() {},
  })
  const publication = createPublication({ bridge: web, session, render: async () => ({ html: '<p>' }) })
  const hide = publication.show()
  const type = () => session.state.setState({ text: 'Typed' })
  const outcome = () => [session.latestText(), disk.read('a.md'), session.state.getState().notice]
  return { disk, publication, writeFile, type, hide, outcome }
}

test('the web copy replaces the text, and what was not saved yet is in the history', async () => {
  const { disk, publication, type, outcome } = await behindTheWeb()
  type()
  await publication.pull()
  expect(outcome()).toEqual(['Web', 'Web', 'Saved the web copy.'])
  expect(await disk.history('a.md')).toContain('draft: Typed')
})

test('publishing over the web copy waits for the person’s word', async () => {
  const { publication, outcome } = await behindTheWeb()
  const { state, publish } = publication
  await publish()
  const { question } = state.getState()
  expect(question?.changedAt).toBe('2999-01-01T00:00:00Z')
  await publish({ replaces: question?.unseen })
  expect(state.getState()).toMatchObject({ question: undefined, requireAuth: false })
  expect(outcome()).toContain('updated')
  const publishing = publish()
  expect(outcome()).not.toContain('updated')
  await publishing
})

async function pricesToPublish() {
  const disk = documentsAtWork({ 'a.md': 'Prices' })
  const { tarquen: web, backend } = await publishingAtWork()
  function open(name: string, bridge = web) {
    const path = disk.at(name)
    const session = createDocumentSession({
      bridge: disk.tarquen,
      path,
      text: disk.read(name),
      onRenamed() {},
    })
    const render = async () => ({ html: '<p>' })
    return { session, ...createPublication({ bridge, session, render }) }
  }
  const posts = () => backend.requests.filter(({ route }) => route === 'POST /api/apps/deck-share')
  return { disk, backend, open, posts }
}

test('a page stays for signed-in people only in another window, and where its document was renamed', async () => {
  const { disk, open, posts } = await pricesToPublish()
  const [before, otherWindow] = [open('a.md'), open('a.md')]
  await otherWindow.refresh()
  await before.setRequireAuth(true)
  await before.publish()
  await otherWindow.publish()
  await before.session.flush()
  renameSync(disk.at('a.md'), disk.at('b.md'))
  await before.session.checkDisk()
  await before.publish()
  const { publish, setRequireAuth, state } = open('b.md')
  await publish()
  expect(state.getState().requireAuth).toBe(true)
  await setRequireAuth(false)
  await publish()
  expect(posts().map(({ body }) => body.require_auth)).toEqual([true, true, true, false])
  expect(
    new Set(
      posts()
        .slice(1)
        .map(({ body }) => body.share_token),
    ).size,
  ).toBe(1)
})

test('a new document opens no page that may be that of an older one', async () => {
  const { disk, backend, open, posts } = await pricesToPublish()
  const older = open('a.md')
  await older.setRequireAuth(true)
  await older.publish()
  rmSync(disk.at('a.md'))
  disk.write('a.md', 'News')
  const { refresh, setRequireAuth, publish, state } = open('a.md')
  await refresh()
  await setRequireAuth(false)
  expect(state.getState()).toMatchObject({ requireAuth: true, question: { status: 'in_doubt' } })
  await publish({ isItsPage: false })
  expect(posts().map(({ body }) => body)).toMatchObject([{ require_auth: true }, { require_auth: false }])
  expect(backend.requests.map(({ route }) => route).join()).not.toContain('PATCH')
})

test('a window that still shows the person before says why it publishes nothing', async () => {
  const { ipcMain, openPage } = fakeIpc()
  createMainBridge(ipcMain, async () => true).handle('publishDoc', async () => ({ ok: true }))
  const { session, publish } = (await pricesToPublish()).open('a.md', openPage().tarquen)
  await publish()
  expect(session.state.getState().notice).toBe('The signed-in account changed.')
})

test('typing while the web copy loads stops the pull', async () => {
  const { publication, type, outcome } = await behindTheWeb()
  const pulling = publication.pull()
  type()
  await pulling
  expect(outcome()).toEqual([
    'Typed',
    'Mine',
    'Local edits changed while loading. Pull again to replace them.',
  ])
})

test('typing while the web copy is written wins', async () => {
  const { disk, publication, writeFile, type, outcome } = await behindTheWeb()
  writeFile.mockImplementationOnce((...write) => {
    type()
    return disk.tarquen.writeFile(...write)
  })
  await publication.pull()
  expect(outcome()).toEqual(['Typed', 'Typed', 'Local edits changed while saving. Your draft was kept.'])
})

test('a pull ends with the showing of its document', async () => {
  const { publication, hide, outcome } = await behindTheWeb()
  const pulling = publication.pull()
  hide()
  await pulling
  expect(outcome()).toEqual(['Mine', 'Mine', undefined])
})

import { copyFileSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { failures, json, refuse } from '../../../test/fakes/backend/answers'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { publishingAtWork } from '../../../test/support/publishingAtWork'
import { publicDocUrl } from '../../lib/docs/publish/shareUrls'

const SHARE = 'POST /api/apps/deck-share'

async function start() {
  const at = await publishingAtWork()
  const sourcePath = join(at.folder, 'plan.md')
  const publish = (more = {}) =>
    at.tarquen.publishDoc({
      html: '<p>Plan',
      suggestedName: 'a/b:?.MD',
      sourcePath,
      sourceMd: 'Plan',
      ...more,
    })
  const sentTokens = () =>
    at.backend.requests.filter(({ route }) => route === SHARE).map(({ body }) => body.share_token)
  return { ...at, sourcePath, publish, sentTokens }
}

test('a document keeps one link through republishing, going private and being taken down', async () => {
  const { tarquen, backend, sourcePath, publish, sentTokens, storedLinks } = await start()
  const [first, second] = await Promise.all([publish(), publish()])
  const { shareToken } = first
  expect(first).toMatchObject({ mode: 'published', url: `https://nuvro.example/app/${shareToken}` })
  expect(second).toEqual({ ...first, mode: 'updated' })
  expect(backend.requests[0]!.body).toEqual({
    name: 'a-b-',
    html: '<p>Plan',
    require_auth: false,
    source_md: 'Plan',
  })

  await tarquen.updatePublishedDoc({ sourcePath, requireAuth: true })
  expect(backend.requests.at(-1)!.body).toEqual({ require_auth: true })
  expect(storedLinks()[sourcePath]).toMatchObject({ shareToken, requireAuth: true })

  backend.next(`GET /api/apps/${storedLinks()[sourcePath].appId}/analytics`, failures.broken)
  expect(await tarquen.getDocAnalytics({ sourcePath })).toMatchObject({
    views: 0,
    viewers: [
      { email: 'ben@example.com', viewCount: 4, signedIn: true },
      { email: null, signedIn: false },
    ],
  })

  const { appId } = storedLinks()[sourcePath]
  backend.next(`GET /api/apps/${appId}/analytics`, failures.broken)
  backend.next(`GET /api/apps/${appId}/users`, failures.broken)
  expect(await tarquen.getDocAnalytics({ sourcePath })).toMatchObject({ ok: false })

  await tarquen.updatePublishedDoc({ sourcePath, isPublished: false })
  expect((await tarquen.getDocAnalytics({ sourcePath })).error).toBe('This doc is not published.')
  writeFileSync(sourcePath, `---\nshare_token: ${shareToken}\n---`)
  expect(await publish()).toEqual(second)
  expect(sentTokens()).toEqual([undefined, shareToken, shareToken])
})

test.each([
  ['saved here', writeFileSync],
  [
    'replaced by another program',
    (path: string, text: string) => {
      writeFileSync(`${path}~`, text)
      renameSync(`${path}~`, path)
    },
  ],
])(
  'a document that was published and %s keeps its page where it is moved, and shares it with no other',
  async (_, write) => {
    const { folder, sourcePath, publish, sentTokens, store } = await start()
    const { shareToken } = await publish()
    write(sourcePath, `---\nshare_token: ${shareToken}\n---`)
    await store.readVersions(sourcePath)
    const [copy, moved] = [join(folder, 'copy.md'), join(folder, 'archive.md')]
    copyFileSync(sourcePath, copy)
    renameSync(sourcePath, moved)
    await publish({ sourcePath: copy })
    await publish({ sourcePath: moved })
    writeFileSync(sourcePath, 'The next plan')
    await publish()
    expect(sentTokens()).toEqual([undefined, undefined, shareToken, undefined])
  },
)

test('a published document is known by its file alone, as a restart can number the disks anew', async () => {
  const { sourcePath, publish, storedLinks } = await start()
  writeFileSync(sourcePath, 'Plan')
  await publish()
  const { ino, birthtimeNs } = statSync(sourcePath, { bigint: true })
  expect(storedLinks()[sourcePath].file).toBe(`${ino}-${birthtimeNs}`)
})

test('a new document at the path of a published one, which was filed away, gets a page of its own', async () => {
  const { folder, sourcePath, publish, sentTokens } = await start()
  writeFileSync(sourcePath, 'November')
  const { shareToken } = await publish()
  writeFileSync(sourcePath, `---\nshare_token: ${shareToken}\n---`)
  const november = join(folder, 'november.md')
  renameSync(sourcePath, november)
  writeFileSync(sourcePath, 'December')
  const december = await publish()
  await publish({ sourcePath: november })
  await publish()
  expect(sentTokens()).toEqual([undefined, undefined, shareToken, december.shareToken])
})

test('two people who publish one document have a page each, and take down only their own', async () => {
  const { tarquen, config, folder, sourcePath: old, publish } = await start()
  const signIn = (userId: string) => Object.assign(config, { userId, authToken: signInOf(userId).token })
  writeFileSync(old, 'Plan')
  signIn('ann')
  const ofAnn = await publish()
  signIn('ben')
  const { shareToken } = await publish()
  writeFileSync(old, `---\nshare_token: ${shareToken}\n---`)
  const sourcePath = join(folder, 'moved.md')
  renameSync(old, sourcePath)
  signIn('ann')
  expect(await publish({ sourcePath })).toMatchObject({ shareToken: ofAnn.shareToken, mode: 'updated' })
  const takeDown = () => tarquen.updatePublishedDoc({ sourcePath, isPublished: false })
  expect([await takeDown(), await takeDown()]).toMatchObject([{ ok: true }, { ok: false }])
  signIn('ben')
  expect(await publish({ sourcePath })).toMatchObject({ shareToken, mode: 'updated' })
})

test.each([
  ['is rejected', refuse(404, 'Whose?'), ['old', undefined], { mode: 'published' }],
  ['brings no link', {}, ['old', undefined], { mode: 'published' }],
  ['meets a broken server', failures.broken, ['old'], { error: 'Service unavailable' }],
  ['meets a broken line', failures.cut, ['old'], { ok: false }],
])('a token from the front matter that %s', async (_, answer, tokens, outcome) => {
  const { backend, sourcePath, publish, sentTokens } = await start()
  writeFileSync(sourcePath, '---\nshare_token: old\n---')
  backend.next(SHARE, answer)
  expect(await publish()).toMatchObject(outcome)
  expect(sentTokens()).toEqual(tokens)
})

test('a slow publish loses no record of another document, and a damaged file is kept', async () => {
  const { backend, folder, linksFile, sourcePath, publish, storedLinks } = await start()
  writeFileSync(linksFile, '{"cut')
  const held = await new Promise<{ response: ServerResponse; slow: Promise<unknown> }>(resolve => {
    backend.next(SHARE, (response: ServerResponse) => resolve({ response, slow }))
    const slow = publish()
  })
  await publish({ sourcePath: join(folder, 'other.md') })
  json({ app: { share_token: 'abc' } })(held.response)
  await held.slow
  expect(Object.keys(storedLinks())).toEqual([join(folder, 'other.md'), sourcePath])
  expect(readdirSync(folder).join()).toContain('links.json.unreadable')
})

test('a pull is confirmed only for the very text and page that were pulled', async () => {
  const { tarquen, backend, sourcePath, publish, storedLinks } = await start()
  await publish()
  const web = { source_md: 'Web', updated_at: '2999-01-01T00:00:00Z' }
  backend.next(`GET /api/apps/${storedLinks()[sourcePath].appId}/source`, web, web)
  const { serverNewer, ...pulled } = await tarquen.getDocSource({ sourcePath })
  expect(serverNewer).toBe(true)
  const confirm = async (more = {}) =>
    (await tarquen.getDocSource({ sourcePath, acknowledge: { ...pulled, ...more } as never })).error

  writeFileSync(sourcePath, 'Web!')
  expect(await confirm()).toBe('The local file changed before sync confirmation.')
  writeFileSync(sourcePath, 'Web')
  expect(await confirm({ updatedAt: 'soon' })).toBe('Invalid source acknowledgement.')
  expect(await confirm({ localStamp: '' })).toBe('The publication changed before sync confirmation.')
  expect(await confirm()).toBeUndefined()
  expect((await tarquen.getDocSource({ sourcePath })).serverNewer).toBe(false)
})

test('what was written on the web is replaced only once the person has agreed to that', async () => {
  const { backend, kept, sourcePath, publish, sentTokens, linksFile, tarquen } = await start()
  const { shareToken } = await publish()
  const page = await tarquen.getDocSource({ sourcePath })
  const source = `GET /api/apps/${page.identity}/source`
  const written = (text: string) => ({ source_md: text, updated_at: '2026-01-02T00:00:00Z' })

  backend.next(source, written('Web'), written('Web, later'), written('Web, later'))
  const refused = await publish({ sourceMd: 'Mine' })
  expect(refused).toMatchObject({ status: 'changed_elsewhere', changedAt: '2026-01-02T00:00:00Z' })
  const again = await publish({ sourceMd: 'Mine', replaces: refused.unseen })
  expect([again.status, kept, sentTokens().length]).toEqual(['changed_elsewhere', [], 1])
  expect(await publish({ sourceMd: 'Mine', replaces: again.unseen })).toMatchObject({ mode: 'updated' })
  expect(kept).toEqual([`${sourcePath}: Web, later`])
  expect(await publish({ sourceMd: 'Mine, later' })).toMatchObject({ mode: 'updated' })

  // As on another computer, where only the document itself knows its page.
  rmSync(linksFile)
  writeFileSync(sourcePath, `---\nshare_token: ${shareToken}\n---`)
  backend.next(`GET /api/apps/${shareToken}/source`, written('Web again'), written('Web again'))
  expect((await publish()).status).toBe('changed_elsewhere')
  expect((await tarquen.getDocSource({ sourcePath })).sourceMd).toBe('Web again')
})

test('what is too large stays here, and nothing leaves without a sign-in', async () => {
  const { tarquen, config, sourcePath, publish, sentTokens } = await start()
  expect((await publish({ html: 'x'.repeat(12_000_001) })).error).toContain('too big')
  await publish({ sourceMd: 'é'.repeat(1_000_001) })
  expect((await tarquen.getDocSource({ sourcePath })).error).toBe('No editable source stored for this doc.')
  config.authToken = ''
  expect((await publish()).status).toBe('signed_out')
  expect(sentTokens()).toHaveLength(1)
})

test('links go to the site beside the backend', () => {
  expect(publicDocUrl('https://api.corp.example:8443/v1', 'abc')).toBe('https://corp.example/app/abc')
})

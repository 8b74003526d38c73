import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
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

const diskIn = (folder: string) => {
  const at = (name: string) => join(folder, name)
  mkdirSync(at('far'))
  return {
    at,
    links: () => JSON.parse(readFileSync(at('links.json'), 'utf8')),
    write: (name: string, text: string) => writeFileSync(at(name), text),
    move: (from: string, to: string) => renameSync(at(from), at(to)),
    copy: (from: string, to: string) => copyFileSync(at(from), at(to)),
    replace(name: string, text = readFileSync(at(name), 'utf8')) {
      writeFileSync(at('new~'), text)
      renameSync(at('new~'), at(name))
    },
  }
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
  expect(await publish()).toEqual({ ...second, requireAuth: true })
  expect(sentTokens()).toEqual([undefined, shareToken, shareToken])
})

/** What happened to the published `plan.md`, and then whose page each document has. */
test.each<
  [
    string,
    (disk: ReturnType<typeof diskIn>, open: (name: string) => Promise<unknown>) => void,
    Record<string, 'its page' | 'new' | 'in doubt'>,
  ]
>([
  ['was renamed', disk => disk.move('plan.md', 'b.md'), { 'b.md': 'its page' }],
  ['was moved', disk => disk.move('plan.md', 'far/plan.md'), { 'far/plan.md': 'its page' }],
  [
    'was moved, and a window still shows it at its old place',
    disk => disk.move('plan.md', 'far/plan.md'),
    { 'plan.md': 'its page', 'far/plan.md': 'its page' },
  ],
  ['was copied', disk => disk.copy('plan.md', 'b.md'), { 'b.md': 'new', 'plan.md': 'its page' }],
  [
    'was published by an earlier version, and copied',
    disk => {
      const { owner, file, others, ...page } = Object.values(disk.links())[0] as Record<string, unknown>
      disk.write('links.json', JSON.stringify({ [disk.at('plan.md')]: page }))
      disk.copy('plan.md', 'b.md')
    },
    { 'b.md': 'new', 'plan.md': 'its page' },
  ],
  [
    'was copied and renamed',
    disk => {
      disk.copy('plan.md', 'b.md')
      disk.move('plan.md', 'c.md')
    },
    { 'b.md': 'new', 'c.md': 'its page' },
  ],
  ['was saved by replacing the file', disk => disk.replace('plan.md'), { 'plan.md': 'its page' }],
  [
    'was saved by replacing the file, seen here, copied and renamed',
    async (disk, open) => {
      disk.replace('plan.md')
      await open('plan.md')
      disk.copy('plan.md', 'b.md')
      disk.move('plan.md', 'c.md')
    },
    { 'b.md': 'new', 'c.md': 'its page' },
  ],
  [
    'was copied, and saved by replacing the file',
    disk => {
      disk.copy('plan.md', 'far/plan.md')
      disk.replace('plan.md')
    },
    { 'far/plan.md': 'new', 'plan.md': 'its page' },
  ],
  ['was written anew', disk => disk.replace('plan.md', 'New'), { 'plan.md': 'in doubt' }],
  [
    'went to another disk',
    disk => {
      disk.copy('plan.md', 'far/plan.md')
      disk.move('plan.md', 'plan.md~')
    },
    { 'far/plan.md': 'in doubt' },
  ],
  [
    'was filed away beside a new document',
    disk => {
      disk.move('plan.md', 'november.md')
      disk.write('plan.md', 'December')
    },
    { 'plan.md': 'new', 'november.md': 'its page' },
  ],
  [
    'was filed away beside the copy that the next one began with',
    disk => {
      disk.move('plan.md', 'november.md')
      disk.copy('november.md', 'plan.md')
    },
    { 'plan.md': 'new', 'november.md': 'its page' },
  ],
  [
    'was filed away in a folder that nobody has opened',
    disk => {
      disk.move('plan.md', 'far/november.md')
      disk.write('plan.md', 'December')
    },
    { 'plan.md': 'new', 'far/november.md': 'its page' },
  ],
  [
    'was filed away there, copied back, opened, and replaced in both places',
    async (disk, open) => {
      disk.move('plan.md', 'far/november.md')
      disk.copy('far/november.md', 'plan.md')
      await open('plan.md')
      disk.replace('plan.md')
      disk.replace('far/november.md')
    },
    { 'plan.md': 'new', 'far/november.md': 'its page' },
  ],
])('whose page is whose after the document %s', async (_, happen, expected) => {
  const { tarquen, folder, sourcePath, publish } = await start()
  writeFileSync(sourcePath, 'Plan')
  const { shareToken, url } = await publish({ requireAuth: true })
  writeFileSync(sourcePath, `---\nshare_token: ${shareToken}\n---`)
  const pageOf = (name: string) => tarquen.getPublishedPage({ sourcePath: join(folder, name) })
  await happen(diskIn(folder), pageOf)
  for (const [name, whose] of Object.entries(expected)) {
    expect((await pageOf(name)).url).toBe(whose === 'new' ? '' : url)
    const answer = await publish({ sourcePath: join(folder, name) })
    if (whose === 'in doubt') expect(answer.status).toBe('in_doubt')
    else
      expect([answer.shareToken === shareToken, answer.requireAuth]).toEqual(
        Array(2).fill(whose === 'its page'),
      )
  }
})

test.each([true, false])(
  'in doubt the person says whether it is the page of this document: %s',
  async isItsPage => {
    const { tarquen, folder, sourcePath, publish } = await start()
    writeFileSync(sourcePath, 'November')
    const { shareToken } = await publish({ requireAuth: true })
    const { move, replace } = diskIn(folder)
    move('plan.md', 'far/november.md')
    writeFileSync(sourcePath, 'December')
    expect((await tarquen.getDocSource({ sourcePath })).status).toBe('in_doubt')
    const answer = await publish({ isItsPage })
    expect([answer.shareToken === shareToken, answer.requireAuth]).toEqual([isItsPage, true])
    expect(await publish()).toMatchObject({ shareToken: answer.shareToken, mode: 'updated' })
    // The page of the other document can still be taken down there.
    const november = { sourcePath: join(folder, 'far/november.md'), isPublished: false }
    expect((await tarquen.updatePublishedDoc(november)).ok).toBe(!isItsPage)
    // Another program writes it anew each month, and is asked about once.
    replace('plan.md', 'January')
    expect((await publish()).status).toBe(isItsPage ? undefined : 'in_doubt')
  },
)

test('a copy is asked about although the person has said whose page it was', async () => {
  const { tarquen, folder, sourcePath, publish } = await start()
  writeFileSync(sourcePath, 'November')
  const { shareToken } = await publish()
  const { at, copy, move, replace } = diskIn(folder)
  replace('plan.md', 'November, written anew')
  await publish({ isItsPage: true })
  writeFileSync(sourcePath, `---\nshare_token: ${shareToken}\n---`)
  move('plan.md', 'november.md')
  await tarquen.getPublishedPage({ sourcePath: at('november.md') })
  for (const name of ['december.md', 'plan.md']) copy('november.md', name)
  move('november.md', 'november.md~')
  for (const name of ['december.md', 'plan.md'])
    expect((await publish({ sourcePath: at(name) })).status).toBe('in_doubt')
})

test('a document that was written anew gets a page of its own once the old one was taken down', async () => {
  const { tarquen, folder, sourcePath, publish } = await start()
  writeFileSync(sourcePath, 'Plan')
  const { shareToken } = await publish()
  diskIn(folder).replace('plan.md', 'New')
  expect(await tarquen.updatePublishedDoc({ sourcePath, isPublished: false })).toEqual({ ok: true })
  const answer = await publish()
  expect([answer.mode, answer.shareToken === shareToken]).toEqual(['published', false])
})

test('on another computer the person says who may open a page, unless they have chosen already', async () => {
  const { tarquen, linksFile, sourcePath, publish, sentTokens } = await start()
  const { shareToken } = await publish({ requireAuth: true })
  rmSync(linksFile)
  writeFileSync(sourcePath, `---\nshare_token: ${shareToken}\n---`)
  expect(await tarquen.getPublishedPage({ sourcePath })).toMatchObject({ url: '', requireAuth: undefined })
  expect([(await publish()).status, sentTokens()]).toEqual(['readers_unknown', [undefined]])
  expect(await publish({ requireAuth: true })).toMatchObject({ shareToken, requireAuth: true })
  expect(await publish()).toMatchObject({ shareToken, requireAuth: true })
})

test('on another computer a copy doesn’t silently get the page of its original', async () => {
  const { linksFile, folder, sourcePath, publish } = await start()
  const { shareToken } = await publish()
  rmSync(linksFile)
  const copy = join(folder, 'copy.md')
  for (const path of [sourcePath, copy]) writeFileSync(path, `---\nshare_token: ${shareToken}\n---`)
  const publishCopy = (more = {}) => publish({ sourcePath: copy, requireAuth: true, ...more })
  expect((await publishCopy()).status).toBe('in_doubt')
  expect((await publishCopy({ isItsPage: false })).mode).toBe('published')
  expect((await publish({ isItsPage: true })).status).toBe('readers_unknown')
  expect(await publish({ requireAuth: true })).toMatchObject({ shareToken, mode: 'updated' })
})

test('a published document is known by its file alone, as a restart can number the disks anew', async () => {
  const { sourcePath, publish, storedLinks } = await start()
  writeFileSync(sourcePath, 'Plan')
  await publish()
  const { ino, birthtimeNs } = statSync(sourcePath, { bigint: true })
  expect(storedLinks()[sourcePath].file).toBe(`${ino}-${birthtimeNs}`)
})

test('a new document with the number of a deleted file, as on a disk in a network, gets a page of its own', async () => {
  const { folder, sourcePath, publish, store } = await start()
  vi.spyOn(store, 'fileAt').mockResolvedValue('7-0')
  const { shareToken } = await publish()
  const [next, moved] = [join(folder, 'next.md'), join(folder, 'moved.md')]
  writeFileSync(next, 'Next')
  writeFileSync(moved, `---\nshare_token: ${shareToken}\n---`)
  rmSync(sourcePath, { force: true })
  const tokens = [next, moved].map(async path => (await publish({ sourcePath: path })).shareToken)
  expect(await Promise.all(tokens)).toEqual([expect.not.stringMatching(shareToken!), shareToken])
})

test('two people who publish one document have a page each, and take down only their own', async () => {
  const { tarquen, config, folder, sourcePath: old, publish } = await start()
  const signIn = (userId: string) => Object.assign(config, { userId, authToken: signInOf(userId).token })
  writeFileSync(old, 'Plan')
  signIn('ann')
  const ofAnn = await publish()
  signIn('ben')
  const ofBen = await publish()
  const { shareToken } = ofBen
  writeFileSync(old, `---\nshare_token: ${shareToken}\n---`)
  const sourcePath = join(folder, 'moved.md')
  renameSync(old, sourcePath)
  const shown = async () => (await tarquen.getPublishedPage({ sourcePath })).url
  config.authToken = ''
  expect(await shown()).toBe(ofBen.url)
  signIn('ann')
  expect(await shown()).toBe(ofAnn.url)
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
  expect(await publish({ requireAuth: false })).toMatchObject(outcome)
  expect(sentTokens()).toEqual(tokens)
})

test('a slow publish loses no record of another document, and a damaged file is kept', async () => {
  const { allNoted, backend, folder, linksFile, sourcePath, publish, storedLinks } = await start()
  writeFileSync(linksFile, '{"cut')
  const response = await new Promise<ServerResponse>(resolve => {
    backend.next(SHARE, resolve)
    void publish()
  })
  await publish({ sourcePath: join(folder, 'other.md') })
  json({ app: { share_token: 'abc' } })(response)
  // As a quit does.
  await allNoted()
  expect(Object.keys(storedLinks())).toEqual([sourcePath, join(folder, 'other.md')])
  expect(readdirSync(folder).join()).toContain('links.json.unreadable')
})

test('a pull is confirmed only for the very text and page that were pulled', async () => {
  const { tarquen, backend, sourcePath, publish, storedLinks } = await start()
  writeFileSync(sourcePath, 'Plan')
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
  expect((await publish({ requireAuth: false })).status).toBe('changed_elsewhere')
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

import { expect, test } from 'vitest'
import { failures, json, page, refuse } from '../../../test/fakes/backend/answers'
import { integrationsAtWork } from '../../../test/support/integrationsAtWork'

const LIST = 'GET /api/integrations/gmail/messages'
const SEND = 'POST /api/integrations/gmail/send'
const mine = { projectId: '', accountId: 'default' }
const SLOW = 'Could not reach Gmail right now. It usually recovers on the next refresh.'

async function inboxAtWork() {
  const work = await integrationsAtWork()
  await work.tarquen.getGmailAccounts(mine)
  const idsOf = async (request: object = {}) => {
    const answer = await work.tarquen.getInboxSnapshot({ ...mine, ...request })
    return 'messages' in answer ? answer.messages.map(({ id }) => id) : []
  }
  return { ...work, idsOf }
}

test('a hiccup gets a second try, and a failure the saved copy', async () => {
  const { tarquen, backend, telemetry, listings } = await inboxAtWork()
  backend.next(LIST, failures.broken)
  const live = await tarquen.getInboxSnapshot({ ...mine, limit: 1 })
  const messages = [
    { id: 'lunch', threadId: 'thread-lunch', fromName: 'Maya Okafor', fromEmail: 'maya@okafor.example' },
  ]
  expect(live).toMatchObject({ ok: true, total: 9, messages })
  expect(telemetry.findLast(({ kind }) => kind === 'inbox_snapshot')).toMatchObject({
    attempts: 2,
    firstErrorClass: 'upstream_5xx',
  })
  expect(listings).toMatchObject([{ view: 'inbox', total: 9 }])

  const copy = {
    ok: true,
    stale: true,
    messages,
    error: 'Gmail is slow right now. Showing your inbox from 1 min ago.',
  }
  backend.next(
    LIST,
    failures.cut,
    failures.cut,
    page('<p>Log in to the hotel network</p>'),
    page('<p>Log in to the hotel network</p>'),
  )
  expect(await tarquen.getInboxSnapshot(mine)).toMatchObject(copy)
  expect(await tarquen.getInboxSnapshot(mine)).toMatchObject(copy)

  backend.next(LIST, refuse(500, 'Oops'), refuse(400, 'Gmail is not connected.'))
  expect(await tarquen.getInboxSnapshot({ ...mine, query: 'frost' })).toMatchObject({
    ok: false,
    connected: true,
    error: SLOW,
  })
  expect(await tarquen.getInboxSnapshot(mine)).toMatchObject({ ok: false, connected: false, messages: [] })
})

test('a saved copy is only for its person and account, and follows what is archived', async () => {
  const { tarquen, idsOf, signIn, backend } = await inboxAtWork()
  const saved = (request = {}) => idsOf({ ...request, cacheOnly: true })
  await idsOf({ view: 'starred' })
  await idsOf({ view: 'starred', query: 'lunch' })
  await tarquen.inboxAction({ ...mine, action: 'trash', id: 'frost' })
  expect(await saved({ view: 'starred' })).toEqual(['tasting'])
  expect(await saved({ view: 'starred', accountId: 'work' })).toEqual([])

  signIn('ben')
  await tarquen.getGmailAccounts(mine)
  expect(await saved({ view: 'starred' })).toEqual([])

  backend.next(LIST, async response => {
    await tarquen.disconnectIntegration('gmail', '', '')
    json({ messages: [{ id: 'late' }] })(response)
  })
  expect((await tarquen.getInboxSnapshot(mine)).error).toBe(
    'The Google connection changed. Refresh your inbox to try again.',
  )
  expect(await saved()).toEqual([])
})

test('a message is read as text, and its id never leads to another route', async () => {
  const { tarquen } = await inboxAtWork()
  expect((await tarquen.getInboxMessage({ ...mine, id: 'parcel' })).body).toBe(
    'Your parcel arrives tomorrow between 9 & 12.\n- 200 labels\n- 1 roll of tape\nFollow it (https://parcel.example/t/481)',
  )
  expect((await tarquen.getInboxMessage({ ...mine, id: '../accounts' })).error).toBe(
    'A valid message id is required.',
  )
  expect((await tarquen.inboxAction({ ...mine, id: 'lunch', action: 'Send' as 'read' })).error).toBe(
    'Unsupported inbox action: send.',
  )
})

test('only a sound mail leaves, and only once', async () => {
  const { tarquen, backend, requestsTo, googleSessionGuard } = await inboxAtWork()
  const mail = { to: 'ben@example.com', subject: 'Hello', body: 'Hi' }
  for (const [wrong, error] of [
    [{ to: 'a@example.com\nBcc: b@example.com' }, 'A valid recipient is required.'],
    [{ cc: 'a\rb' }, 'A valid Cc list is required.'],
    [{ subject: 'One\nTwo' }, 'A valid subject is required.'],
    [{ body: 'x'.repeat(100_001) }, 'A reply body of up to 100,000 characters is required.'],
    [{ accountId: 'Work' }, 'A valid Gmail account is required.'],
    [{ threadId: 'a/b' }, 'A valid thread_id is required.'],
  ] as const)
    expect(await tarquen.inboxSend({ ...mine, ...mail, ...wrong })).toEqual({ ok: false, error })

  backend.next(SEND, failures.broken)
  const withMore = { ...mine, ...mail, threadId: 't1', bcc: 'spy@example.com' }
  expect((await tarquen.inboxSend(withMore)).ok).toBe(false)
  expect(requestsTo(SEND).map(({ body }) => body)).toEqual([
    { ...mail, account_id: 'default', thread_id: 't1' },
  ])

  const signInAgain = () => googleSessionGuard.beginChange()()
  backend.next(SEND, failures.cut, signInAgain)
  for (const _ of ['cut', 'aborted'])
    expect((await tarquen.inboxSend(withMore)).error).toContain('it may have been sent')
  expect(requestsTo(SEND)).toHaveLength(3)
})

test('the clean-up archives the noise, counts what failed, and fails when it could list nothing', async () => {
  const { tarquen, backend, idsOf } = await inboxAtWork()
  expect((await tarquen.inboxBulkArchive({ ...mine, views: ['primary'] })).error).toBe(
    'No valid noise views to clean.',
  )
  backend.next(LIST, ...Array(3).fill(refuse(500, 'Oops')))
  expect(await tarquen.inboxBulkArchive(mine)).toMatchObject({ ok: false, error: SLOW })

  backend.next('POST /api/integrations/gmail/messages/parcel/archive', failures.broken)
  expect(await tarquen.inboxBulkArchive(mine)).toMatchObject({
    ok: true,
    archived: 3,
    failed: 1,
    byView: { updates: { found: 2, archived: 1, failed: 1 } },
  })
  expect(await idsOf()).toEqual(['lunch', 'frost', 'parcel', 'invoice', 'tasting', 'photos'])
})

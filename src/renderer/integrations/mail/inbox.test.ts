import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeInboxMessages } from '../../../lib/integrations/mail/inboxRows'
import { storeActiveGmailAccount } from './activeGmailAccount'
import { GRACE_MS } from './heldActions'
import { createInbox, type Inbox } from './inbox'
import type { InboxBridge } from './inboxContext'
import { isRead } from './inboxState'
import { formatInboxAge } from './inboxTexts'

beforeEach(() => {
  for (const name of ['localStorage', 'sessionStorage']) {
    const stored = new Map<string, string>()
    vi.stubGlobal(name, {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: stored.set.bind(stored),
      removeItem: stored.delete.bind(stored),
    })
  }
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers().unstubAllGlobals())

const SENT = '2026-01-05T08:00:00Z'
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const listOf = (...ids: string[]) => ({
  ok: true,
  messages: normalizeInboxMessages(
    ids.map(id => ({ id, thread_id: 't', subject: 'Plans', from: 'Maya <maya@x.example>' })),
  ),
})

async function openInbox(person = 'ann') {
  const accounts = ['default', 'work'].map(accountId => ({
    accountId,
    email: 'ann@x.example',
    displayName: '',
    active: false,
  }))
  const bridge = {
    getGmailAccounts: async () => ({ ok: true, accounts }),
    getInboxSnapshot: vi.fn<InboxBridge['getInboxSnapshot']>(async request =>
      request?.accountId === 'work' ? listOf('w') : listOf('a', 'b', 'c'),
    ),
    getInboxMessage: async () => ({
      ok: true,
      to: 'Ann@x.example, "Adler, Ben" <ben@x.example>',
      cc: 'eve@x.example',
    }),
    inboxAction: vi.fn<InboxBridge['inboxAction']>(async () => ({ ok: true })),
    inboxSend: vi.fn<InboxBridge['inboxSend']>(async () => ({ ok: true })),
    googleAccounts: async () => ({ ok: false, unsupported: true }),
  }
  const owner = { email: person, isSignedIn: vi.fn(() => true) }
  const inbox = createInbox(bridge as unknown as InboxBridge, { projectId: 'p', businessId: '' }, owner)
  void inbox.refresh()
  await settle()
  return {
    bridge,
    inbox,
    owner,
    state: inbox.state.getState,
    ids: () => inbox.state.getState().rows.map(({ id }) => id),
    done: () =>
      bridge.inboxAction.mock.calls.map(([{ action, id, accountId }]) => `${action} ${id} in ${accountId}`),
  }
}

test('an archive waits for an undo, and comes back when it fails', async () => {
  const { inbox, bridge, ids, done, state } = await openInbox()
  inbox.move(1)
  inbox.putAway('a', 'archive')
  inbox.putAway('b', 'trash')
  expect([ids(), state().selectedId]).toEqual([['c'], 'c'])
  inbox.undo()
  await settle(GRACE_MS)
  await inbox.refresh()
  expect([ids(), done()]).toEqual([['b', 'c'], ['archive a in default']])

  bridge.inboxAction.mockRejectedValueOnce(new Error('gone'))
  inbox.putAway('c', 'archive')
  await settle(GRACE_MS)
  expect([ids(), state().notice?.isFailure]).toEqual([['b', 'c'], true])
})

test('a clean-up archives as one act, with one undo', async () => {
  const { inbox, bridge, ids, done, state } = await openInbox()
  bridge.getInboxSnapshot.mockResolvedValueOnce(listOf('b', 'x')).mockResolvedValueOnce(listOf('y'))
  bridge.getInboxSnapshot.mockResolvedValueOnce({ ok: false, messages: [] })
  await inbox.cleanUp()
  expect([ids(), state().held.length]).toEqual([['a', 'c'], 3])
  inbox.undo()
  await settle(GRACE_MS)
  expect([ids(), done()]).toEqual([['a', 'b', 'c'], []])

  bridge.getInboxSnapshot.mockResolvedValueOnce(listOf('x', 'y')).mockResolvedValue(listOf())
  await inbox.cleanUp()
  await settle(GRACE_MS)
  expect(done()).toEqual(['archive x in default', 'archive y in default'])
  await inbox.cleanUp()
  expect(state().notice?.text).toContain('Nothing was found')
})

test('what was archived is found by the next search, and stays out of the inbox', async () => {
  const { inbox, ids } = await openInbox()
  inbox.putAway('a', 'archive')
  inbox.putAway('b', 'trash')
  await inbox.search('plans')
  expect(ids()).toEqual(['a', 'c'])
  inbox.putAway('c', 'archive')
  expect(ids()).toEqual(['a'])
  await inbox.showView('starred')
  expect(ids()).toEqual(['a', 'c'])
  await inbox.showView('inbox')
  expect(ids()).toEqual([])
})

test('what was archived and brought back elsewhere is there at the next look', async () => {
  const { inbox, ids } = await openInbox()
  inbox.putAway('a', 'archive')
  await settle(GRACE_MS)
  inbox.close()
  const reading = inbox.refresh()
  expect(ids()).toEqual(['b', 'c'])
  await reading
  expect(ids()).toEqual(['a', 'b', 'c'])
})

test('another account gets nothing of the one before, whose held archive leaves at once', async () => {
  storeActiveGmailAccount('gone')
  const { inbox, bridge, ids, done, state } = await openInbox()
  inbox.putAway('a', 'archive')
  inbox.startComposing()
  bridge.getInboxSnapshot.mockImplementationOnce(
    () => new Promise(resolve => setTimeout(resolve, 100, listOf('late'))),
  )
  void inbox.refresh()
  await settle()
  await inbox.switchAccount('work')
  expect(done()).toEqual(['archive a in default'])
  await settle(100)
  expect(ids()).toEqual(['w'])
  expect(state()).toMatchObject({ compose: undefined, notice: undefined, held: [] })
  expect((await openInbox()).ids()).toEqual(['w'])
})

test('what a window held when it died is done by the same person’s next inbox, once', async () => {
  const { inbox } = await openInbox()
  inbox.putAway('a', 'archive')
  vi.clearAllTimers()
  await settle(GRACE_MS + 1)
  expect((await openInbox('ben')).done()).toEqual([])
  const next = await openInbox()
  expect([next.done(), next.ids()]).toEqual([['archive a in default'], ['b', 'c']])
  expect((await openInbox()).done()).toEqual([])
})

test('an archive that is held at a change of the person waits for its owner', async () => {
  const { inbox, owner, done } = await openInbox()
  inbox.putAway('a', 'archive')
  owner.isSignedIn.mockReturnValue(false)
  inbox.close()
  await settle(GRACE_MS + 1)
  expect([done(), (await openInbox()).done()]).toEqual([[], ['archive a in default']])
})

test.each([
  ['the next message', (inbox: Inbox) => inbox.move(1)],
  ['another screen', (inbox: Inbox) => inbox.close()],
])('a reply that fails after the person has gone on to %s is told', async (where, goOn) => {
  const first = await openInbox()
  first.inbox.read('a')
  first.inbox.editReply('a', { body: 'Yes' })
  first.bridge.inboxSend.mockResolvedValueOnce({ ok: false })
  void first.inbox.sendReply(first.state().opened!)
  goOn(first.inbox)
  const { state } = where === 'another screen' ? await openInbox() : first
  await settle(60_000)
  expect(state().notice?.text).toContain('maya@x.example may not have gone out')
})

test('an unsent mail waits in its account, over a reload too, until it has left or is discarded', async () => {
  const { inbox } = await openInbox()
  inbox.editReply('a', { body: 'Yes' })
  inbox.editComposed({ to: 'eve@x.example', subject: 'Hi', body: 'Hello' })

  const next = await openInbox()
  const written = () => [next.state().replies.get('a')?.body, next.state().compose?.body]
  expect(written()).toEqual(['Yes', 'Hello'])
  next.inbox.discardComposed()
  expect(written()).toEqual(['Yes', undefined])
  next.state().notice?.undo?.()
  expect(written()).toEqual(['Yes', 'Hello'])

  next.inbox.editComposed({ to: '"Day; Eve" <eve@x.example>; ben@x.example ' })
  void next.inbox.sendComposed()
  expect(next.bridge.inboxSend.mock.lastCall?.[0].to).toBe('"Day; Eve" <eve@x.example>, ben@x.example')
  await next.inbox.switchAccount('work')
  expect(written()).toEqual([undefined, undefined])
  await next.inbox.switchAccount('default')
  expect(written()).toEqual(['Yes', undefined])
})

test('a new mail comes along when its account is disconnected', async () => {
  const { inbox, bridge, state } = await openInbox()
  inbox.startComposing()
  await inbox.switchAccount('work')
  inbox.editComposed({ to: 'eve@x.example', subject: 'Hi', body: 'Hello' })
  const [rest] = state().accounts
  bridge.getGmailAccounts = async () => ({ ok: true, accounts: [rest!] })
  await inbox.refresh()
  expect([state().accountId, state().compose?.body]).toEqual(['default', 'Hello'])
  expect(state().notice?.text).toContain('no longer connected')
})

test('a mail is new until it was opened or marked here, or is missing among the unread ones', async () => {
  const { inbox, bridge, state } = await openInbox()
  const read = () => ['a', 'b', 'c'].filter(id => isRead(state(), { ...listOf(id).messages[0]!, date: SENT }))
  inbox.read('a')
  await settle()
  expect(read()).toEqual(['a'])
  await inbox.mark('a', 'unread')
  expect(read()).toEqual([])
  bridge.getInboxSnapshot.mockResolvedValue(listOf('c'))
  await inbox.showView('unread')
  expect(read()).toEqual(['b'])
})

test('a failed read leaves the list, unless Gmail is no longer connected', async () => {
  const { inbox, bridge, ids, state } = await openInbox()
  bridge.getInboxSnapshot.mockResolvedValueOnce({ ok: false, connected: true, messages: [], error: 'Slow.' })
  await inbox.refresh()
  expect([ids().length, state().error, state().snapshot?.stale]).toEqual([3, 'Slow.', true])
  bridge.getInboxSnapshot.mockResolvedValueOnce({ ok: false, connected: false, messages: [] })
  await inbox.refresh()
  expect([ids(), state().isConnected]).toEqual([[], false])
})

test('a reply to all leaves once, and its words outlast a failure', async () => {
  const { inbox, bridge, state } = await openInbox()
  inbox.read('a')
  await settle()
  inbox.editReply('a', { body: 'Yes', replyAll: true })
  bridge.inboxSend.mockResolvedValueOnce({ ok: false })
  await Promise.all([inbox.sendReply(state().opened!), inbox.sendReply(state().opened!)])
  expect(state().replies.get('a')).toMatchObject({ body: 'Yes', error: 'Could not send. Try again.' })
  expect(bridge.inboxSend.mock.calls).toMatchObject([
    [
      {
        to: 'maya@x.example',
        cc: 'ben@x.example, eve@x.example',
        subject: 'Re: Plans',
        threadId: 't',
        replyToMessageId: 'a',
      },
    ],
  ])
  await inbox.sendReply(state().opened!)
  expect(state().replies.size).toBe(0)
})

test.each([
  [-1, /^now$/],
  [59, /^59m$/],
  [90, /^2h$/],
  [30 * 60, /^\D+$/],
  [8 * 24 * 60, /\d/],
])('the age of a mail from %i minutes ago', (minutes, label) =>
  expect(formatInboxAge(new Date(Date.now() - minutes * 60_000).toISOString())).toMatch(label),
)

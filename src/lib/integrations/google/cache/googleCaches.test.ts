import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import type { CalendarEvent } from '../../../../types'
import { BackendError } from '../../../backend/backendError'
import { createFileQueue } from '../../../base/files/fileQueue'
import { normalizeInboxMessages } from '../../mail/inboxRows'
import { lockFile } from './fileLock'
import { captureGenerations, createGoogleCaches } from './googleCaches'
import { recoverCalendarTrust } from './recoverCalendarTrust'

const ANN = 'a'.repeat(64)
const DAY = 24 * 60 * 60_000
const connected = { connected: true }
const rows = (...ids: string[]) =>
  ids.map(account_id => ({ account_id, products: { gmail: connected, calendar: connected } }))
const listing = () => ({
  messages: normalizeInboxMessages([{ id: 'm1' }]),
  total: 1,
  updatedAt: new Date().toISOString(),
})
const event = (id: string, accountId?: string, source = 'google-calendar') =>
  ({ id, accountId, source }) as CalendarEvent

function cachesIn(home = temporaryFolder()) {
  const world = { owner: ANN, ahead: 0 }
  const { googleMailCache: mail, googleCalendarCache: calendar } = createGoogleCaches({
    home,
    guard: { cacheOwner: async () => world.owner },
    queueFileOperation: createFileQueue().queueFileOperation,
    now: () => Date.now() + world.ahead,
  })
  const folder = join(home, '.tarquen')
  return {
    ...{ home, folder, world, mail, calendar },
    markers: () => readdirSync(folder).filter(name => name.startsWith('google-cache-pending-')),
    isServed: async (account: string) => (await mail.read('inbox', account)) !== null,
    reconcile: async (accounts: object[] = rows('work', 'constructor')) =>
      mail.reconcileAll(accounts, () => true, await captureGenerations(mail, calendar)),
  }
}

async function filledCaches() {
  const caches = cachesIn()
  await caches.reconcile()
  for (const account of ['work', 'constructor']) await caches.mail.write('inbox', listing(), account)
  return caches
}

test('a copy is served to its owner, for a day, and never again once its account was removed', async () => {
  expect(await cachesIn().mail.write('inbox', listing(), 'work')).toBeNull()
  const { mail, world, isServed, reconcile } = await filledCaches()
  for (const other of ['', 'b'.repeat(64)]) {
    world.owner = other
    expect(await isServed('work')).toBe(false)
  }
  Object.assign(world, { owner: ANN, ahead: DAY + 1000 })
  expect(await isServed('work')).toBe(false)
  expect(Object.keys((await mail.home())!.views)).toEqual(['work:inbox', 'constructor:inbox'])
  world.ahead = 0

  await reconcile([
    ...rows('constructor'),
    { account_id: 'work', products: { gmail: { connected: false, reauth_required: true } } },
  ])
  expect(await isServed('work')).toBe(true)

  const before = await mail.snapshot('work')
  await mail.removeAccount('work')
  await mail.connectAccount('work')
  expect(await mail.write('inbox', listing(), 'work', before)).toBeNull()
  expect([await isServed('work'), await isServed('constructor')]).toEqual([false, true])
})

test('a removal holds its account until its outcome is known', async () => {
  const { mail, isServed, markers, reconcile } = await filledCaches()
  const before = await mail.snapshot('constructor')
  const token = (await mail.beginMutation('work', ['gmail']))!
  await reconcile()
  expect([await isServed('work'), await isServed('constructor')]).toEqual([false, true])
  expect(await mail.current(before, 'constructor')).toBe(false)
  expect(await mail.write('unread', listing(), 'constructor')).toBeNull()

  await mail.markMutation(token, 'aborted')
  expect(await isServed('work')).toBe(true)
  expect(await mail.finishMutation('work', ['gmail'], token, [])).toBe(true)
  expect(markers()).toEqual([])
})

test('a removal whose process died is settled by the next list, at the price of the copies', async () => {
  const first = await filledCaches()
  await first.mail.beginMutation('work', ['gmail', 'calendar'])
  const deadPid = spawnSync(process.execPath, ['--version']).pid
  for (const name of [...first.markers(), 'google-cache-events.json']) {
    const file = join(first.folder, name)
    writeFileSync(file, readFileSync(file, 'utf8').replace(`"pid":${process.pid}`, `"pid":${deadPid}`))
  }

  const { mail, isServed, markers, reconcile } = cachesIn(first.home)
  expect(await mail.write('inbox', listing(), 'work')).toBeNull()
  await reconcile()
  expect([await isServed('work'), await isServed('constructor'), markers()]).toEqual([false, true, []])
  expect(await mail.write('inbox', listing(), 'work')).toBe(true)
})

test.each([
  ['a marker', `google-cache-pending-${ANN}-x.json`, true],
  ['the state', 'google-cache-events.json', false],
  ['the copies', 'inbox-cache.json', false],
])('damage to %s serves nothing, and heals with the next list', async (_, name, keepsCopies) => {
  const { mail, folder, isServed, reconcile } = await filledCaches()
  writeFileSync(join(folder, name), '{"half')
  expect(await isServed('work')).toBe(false)
  await reconcile()
  expect(await isServed('work')).toBe(keepsCopies)
  expect(await mail.write('inbox', listing(), 'work')).toBe(true)
})

test('a lock that another holds costs the copy, and leaves nothing locked', async () => {
  const { folder, isServed } = await filledCaches()
  const release = await lockFile(join(folder, 'inbox-cache.json'))
  expect(await isServed('work')).toBe(false)
  await release()
  expect(await isServed('work')).toBe(true)
})

test('events are kept by account, and Apple’s outlast those of Google', async () => {
  const { calendar, reconcile } = cachesIn()
  const ids = async () => (await calendar.read(DAY))?.events.map(({ id }) => id)
  await reconcile(rows('work', 'club'))
  expect(await calendar.write([event('whose')], ['work', 'club'], 7)).toBeNull()
  await calendar.write(
    [event('w', 'work'), event('c', 'club'), event('a', undefined, 'apple-calendar')],
    [],
    7,
  )
  await calendar.removeAccount('club')
  expect(await ids()).toEqual(['w', 'a'])
  expect(await calendar.write([event('c', 'club')], [], 7)).toBeNull()

  await calendar.write([event('new')], ['work'], 7, false, await calendar.snapshot(), true)
  expect(await ids()).toEqual(['a', 'new'])
  await calendar.removeGoogle({ generation: await calendar.snapshot() })
  expect(await calendar.read(DAY)).toMatchObject({ total: 1, googleCached: false, appleCached: true })
})

test('the calendar wins trust from the routes of an older backend', async () => {
  const { mail, calendar } = cachesIn()
  const signIn = { backendUrl: 'http://127.0.0.1', authToken: 'token' }
  const generation = await recoverCalendarTrust(
    await calendar.snapshot(),
    mail,
    calendar,
    signIn,
    async (_, route) => {
      if (route.endsWith('google/accounts')) throw new BackendError('Not found', 404, '')
      return route.endsWith('status') ? connected : { accounts: [{ account_id: 'work' }] }
    },
  )
  expect(generation?.trusted).toBe(true)
  expect(await calendar.write([event('old')], [], 7, true)).toBe(true)
  expect(await calendar.write([event('w', 'work')], [], 7)).toBeNull()
})

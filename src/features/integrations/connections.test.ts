import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { failures, json, refuse } from '../../../test/fakes/backend/answers'
import { fakeMac } from '../../../test/fakes/mac/fakeMac'
import { integrationsAtWork } from '../../../test/support/integrationsAtWork'

const STATUS = 'GET /api/integrations/status'
const ACCOUNTS = 'GET /api/integrations/google/accounts'
const personal = { projectId: '' }

test('what was disconnected stays so while the backend is out of reach', async () => {
  const { tarquen, backend, home, requestsTo } = await integrationsAtWork()
  // Else the answer could be there before the second request.
  backend.next(STATUS, response => sleep(300).then(() => json({ github: true, gmail: true })(response)))
  const [first, second] = await Promise.all([tarquen.getIntegrationStatus(), tarquen.getIntegrationStatus()])
  expect(first).toMatchObject({ ok: true, stale: false, status: { github: true, imessage: false } })
  expect(second).toEqual(first)
  expect(requestsTo(STATUS)).toHaveLength(1)

  // The status requested before the disconnects arrives after them, and is outdated.
  backend.next(STATUS, async response => {
    await Promise.all([
      tarquen.disconnectIntegration('github'),
      tarquen.disconnectIntegration('google-drive', '', ''),
    ])
    json({ github: true })(response)
  })
  const remembered = { ok: true, stale: true, status: { github: false, google_drive: false, gmail: true } }
  expect(await tarquen.getIntegrationStatus()).toMatchObject(remembered)

  backend.next(STATUS, refuse(403, 'No'))
  expect(await tarquen.getIntegrationStatus()).toMatchObject({
    ...remembered,
    ok: false,
    error: 'This login does not have access to connection status.',
  })
  await backend.close()
  expect(await tarquen.getIntegrationStatus()).toMatchObject(remembered)
  await expect
    .poll(() => JSON.parse(readFileSync(join(home, '.tarquen/integrations-status.json'), 'utf8')))
    .toMatchObject({ key: expect.stringMatching(/^sha256:[\da-f]{64}$/), status: remembered.status })
})

test('connecting opens the right page, and never a link that is no web address', async () => {
  const { tarquen, backend, opened } = await integrationsAtWork()
  const connectGmail = (account?: string) => tarquen.startIntegration('gmail', account, '', '')
  expect(await tarquen.startIntegration('fax')).toEqual({ ok: false, error: 'unknown integration' })
  expect((await connectGmail('Work')).error).toBe('use 1 to 32 lowercase letters, numbers, or hyphens')
  backend.next('POST /api/integrations/gmail/start', { url: 'file:///etc/passwd' })
  expect((await connectGmail()).error).toBe('Gmail did not return a valid connect URL.')
  expect(await tarquen.startIntegration('linear')).toEqual({ ok: true })
  expect(opened).toEqual([`${backend.url}/dashboard/settings?focus=linear`])

  const { state } = await tarquen.googleAccounts({
    ...personal,
    action: 'start',
    accountId: 'club',
    products: ['gmail'],
  })
  await fetch(opened[1]!)
  expect((await tarquen.googleAccounts({ ...personal, action: 'startStatus', state })).status).toBe(
    'connected',
  )
  expect((await tarquen.getGmailAccounts(personal)).accounts).toMatchObject([
    { accountId: 'default', active: true },
    { accountId: 'work', active: false },
    { accountId: 'club', email: 'ann@club.example' },
  ])
})

test('a bad row in the list of accounts leaves the others', async () => {
  const { tarquen, backend } = await integrationsAtWork()
  backend.next(ACCOUNTS, { accounts: [null, { account_id: 'work', products: { gmail: null } }] })
  expect((await tarquen.googleAccounts({ ...personal, action: 'list' })).accounts).toEqual([
    { account_id: 'work', display_name: '', email: '', products: {} },
  ])
})

test('the saved mail of an account goes with it, and only when the backend confirms that', async () => {
  const { tarquen, backend, requestsTo } = await integrationsAtWork()
  const saved = async (accountId: string) =>
    (await tarquen.getInboxSnapshot({ ...personal, accountId, cacheOnly: true })).ok
  const list = () => tarquen.googleAccounts({ ...personal, action: 'list' })
  const before = await list()
  for (const accountId of ['default', 'work']) await tarquen.getInboxSnapshot({ ...personal, accountId })

  const removal = 'DELETE /api/integrations/google/accounts/default'
  backend.next(removal, failures.broken, { account_id: 'default', removed: [] })
  const disconnect = async () => (await tarquen.disconnectIntegration('gmail', '', '')).error
  expect(await disconnect()).toBe('Could not disconnect. Your connection is unchanged. Try again.')
  expect(await disconnect()).toBe('The Google account disconnect was not confirmed.')
  expect(await saved('default')).toBe(true)

  expect(await disconnect()).toBeUndefined()
  expect([await saved('default'), await saved('work')]).toEqual([false, true])

  // The older of two lists arrives last, without the work account.
  backend.next(ACCOUNTS, async response => {
    await list()
    json({ accounts: before.accounts?.slice(0, 1) })(response)
  })
  await list()
  expect([await saved('default'), await saved('work')]).toEqual([false, true])

  await tarquen.googleAccounts({ ...personal, action: 'disconnect', accountId: 'work' })
  expect(await saved('work')).toBe(false)

  backend.next(ACCOUNTS, refuse(404, 'Not found'))
  await tarquen.disconnectIntegration('google-calendar', '', '')
  expect(requestsTo('DELETE /api/integrations/google-calendar')).toHaveLength(1)
})

test('Messages counts as connected from a check that passed until one that fails', async () => {
  const mac = fakeMac()
  const { tarquen, messages, home } = await integrationsAtWork({ machine: mac.machine })
  const fast = messages.buildFastLocalIMessageStatus
  expect(fast().issues).toEqual(['Messages database was not found on this Mac.'])
  mkdirSync(join(home, 'Library/Messages'), { recursive: true })
  writeFileSync(join(home, 'Library/Messages/chat.db'), '')
  expect(fast()).toMatchObject({
    connected: false,
    deferred: true,
    issues: ['Press Check to confirm Messages access.'],
  })
  expect(mac.calls()).toEqual([])

  expect(await tarquen.startIntegration('imessage')).toMatchObject({ ok: true })
  expect(fast()).toMatchObject({ connected: true, confirmedAt: expect.any(Number) })

  mac.answer('osascript', { when: 'Messages', status: 1, stderr: 'Not authorized.' }, {})
  expect(await messages.triggerIMessagePermission()).toMatchObject({
    error: 'Not authorized.',
    status: { issues: ['Grant Messages automation permission to Nuvro, then check again.'] },
  })
  expect(fast().connected).toBe(false)
  expect(readFileSync(join(home, '.tarquen/imessage-local-status.json'), 'utf8')).toBe(
    '{"automationGrantedAt":0}',
  )
})

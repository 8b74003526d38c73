import { expect, test } from 'vitest'
import { json, silence } from '../../../test/fakes/backend/answers'
import { integrationsAtWork } from '../../../test/support/integrationsAtWork'
import { ACCOUNT_CHANGED } from '../../lib/integrations/google/sessionGuard'
import type { CloudBusinessBinding } from '../../types'

const LIST = 'GET /api/integrations/gmail/messages'
const SEND = 'POST /api/integrations/gmail/send'
const personal = { projectId: '' }
const mail = { ...personal, to: 'ben@example.com', subject: 'Hello', body: 'Hi' }

const boundTo = (id: string, binding: Partial<CloudBusinessBinding>) => ({
  id,
  cloudBusinessBinding: {
    accountId: 'ann',
    businessId: 'acme',
    workspaceId: 'acme-main',
    ...binding,
  } as CloudBusinessBinding,
})

test('a request acts for the business of its project, as long as the person belongs to it', async () => {
  const { tarquen, backend, requestsTo, googleProjectContext, page } = await integrationsAtWork({
    projects: [
      { id: 'own' },
      boundTo('shop', {}),
      boundTo('bens', { accountId: 'ben' }),
      boundTo('left', { workspaceId: 'old' }),
    ],
  })
  const errorIn = async (projectId?: string) =>
    (await tarquen.getGmailAccounts({ projectId, businessId: 'forged' })).error
  const businesses = () => requestsTo('/gmail/accounts').map(({ headers }) => headers['x-business-id'])

  expect(await errorIn()).toBe('Choose a project before using Google.')
  expect(await errorIn('gone')).toBe('The selected project is no longer available.')
  expect(await errorIn('bens')).toBe('Sign in to the account linked to this project.')
  expect(await errorIn('left')).toBe('This project business membership could not be verified.')
  expect(businesses()).toEqual([])

  await errorIn('own')
  await googleProjectContext.bind(page.id, 'shop')
  await errorIn()
  expect(businesses()).toEqual([undefined, 'acme'])

  backend.next('GET /api/business/workspace-picker', { businesses: [] }, { businesses: 'none' })
  expect(await errorIn()).toBe('This project business membership could not be verified.')
  expect(await errorIn()).toBe('Could not verify this project business. Try again.')
})

test('a change of the sign-in aborts what is under way, and nothing leaves until it is over', async () => {
  const { tarquen, backend, requestsTo, googleSessionGuard } = await integrationsAtWork()
  backend.next(LIST, silence())
  const reading = tarquen.getInboxSnapshot(personal)
  await expect.poll(() => requestsTo(LIST)).toHaveLength(1)

  const finish = googleSessionGuard.beginChange()
  expect(await reading).toEqual({ ok: false, error: ACCOUNT_CHANGED })
  expect(await tarquen.inboxSend(mail)).toEqual({ ok: false, error: ACCOUNT_CHANGED })
  expect(requestsTo(SEND)).toEqual([])
  finish()
  expect(await tarquen.inboxSend(mail)).toEqual({ ok: true })
})

test.each([
  ['a mail that left before a renewal is told as sent', SEND, 'ann', { ok: true }],
  ['another person hears nothing of it', SEND, 'ben', { ok: false, error: ACCOUNT_CHANGED }],
  ['a read is dropped at a renewal', LIST, 'ann', { ok: false, error: ACCOUNT_CHANGED }],
])('%s', async (_, route, person, expected) => {
  const { tarquen, backend, signIn } = await integrationsAtWork()
  backend.next(route, response => {
    signIn(person)
    json({ messages: [] })(response)
  })
  expect(await (route === SEND ? tarquen.inboxSend(mail) : tarquen.getInboxSnapshot(personal))).toEqual(
    expected,
  )
})

/** Connected services and Google accounts. A sign-in is finished by opening its link. */
import { randomUUID } from 'node:crypto'
import type { GoogleProduct } from '../../../../src/types'
import { page, refuse } from '../answers'
import { accountFor, accountsOf, type FakeGoogleAccount, googleAccount } from '../connectedAccounts'
import type { Answer, RoutedCall, Routes } from '../routing'

const PRODUCTS: GoogleProduct[] = ['gmail', 'calendar', 'drive']

const signIns = new Map<string, { finish(): object; outcome?: object }>()

export const openRoutes: Routes = {
  'GET /google-sign-in/:state': ({ params: { state = '' } }) => {
    const signIn = signIns.get(state)
    if (!signIn) return refuse(404, 'Not found')
    signIn.outcome ??= signIn.finish()
    return page('<p>Connected. You can return to Nuvro.</p>')
  },
}

export const routes: Routes = {
  'GET /api/integrations/status': call => {
    const accounts = accountsOf(call)
    const has = (product: GoogleProduct) => accountFor(accounts, product) !== undefined
    return {
      gmail: has('gmail'),
      google_calendar: has('calendar'),
      google_drive: has('drive'),
      github: accounts.others.has('github'),
      slack: { connected: accounts.others.has('slack') },
    }
  },
  'DELETE /api/integrations/:id': call => {
    const { google, others } = accountsOf(call)
    others.delete(call.params.id ?? '')
    if (call.params.id === 'google-drive') for (const { products } of google) products.delete('drive')
    return { ok: true }
  },

  'GET /api/integrations/gmail/accounts': call => ({
    accounts: accountsOf(call)
      .google.filter(({ products }) => products.has('gmail'))
      .map(({ account_id, email, display_name }) => ({ account_id, email_address: email, display_name })),
  }),
  'GET /api/integrations/google/accounts': call => {
    const accounts = accountsOf(call)
    return {
      accounts: accounts.google.map(({ account_id, email, display_name, products }) => ({
        account_id,
        email,
        display_name,
        products: byProduct(product => ({ connected: products.has(product), reauth_required: false })),
      })),
      defaults: accounts.defaults,
      resolved: byProduct(product => accountFor(accounts, product)?.account_id ?? null),
    }
  },
  'PUT /api/integrations/google/defaults': call => {
    const { defaults } = accountsOf(call)
    for (const product of productsIn(call.body.products))
      defaults[product] = call.body.account_id as string | null
    return { defaults }
  },
  'PATCH /api/integrations/google/accounts/:id': onAccount((account, { body }) => {
    account.display_name = String(body.display_name)
    return { account_id: account.account_id }
  }),
  'DELETE /api/integrations/google/accounts/:id': onAccount((account, call) => {
    const accounts = accountsOf(call)
    const removed = productsIn(call.query.get('products')?.split(',')).filter(one =>
      account.products.delete(one),
    )
    accounts.google = accounts.google.filter(({ products }) => products.size > 0)
    return { account_id: account.account_id, removed, remaining: [...account.products] }
  }),

  'POST /api/integrations/gmail/start': call => startSignIn(call, ['gmail']),
  'POST /api/integrations/google/start': call => startSignIn(call, productsIn(call.body.products)),
  'GET /api/integrations/google/start/:state': ({ params: { state = '' } }) =>
    signIns.has(state) ? (signIns.get(state)?.outcome ?? { status: 'pending' }) : refuse(404, 'Not found'),

  'GET /api/business/:id/integrations': call => {
    const account_id = accountsOf(call).ofBusiness.get(call.params.id ?? '') ?? null
    return { google: { connected: account_id !== null, account_id } }
  },
  'PUT /api/business/:id/integrations/google': call => {
    accountsOf(call).ofBusiness.set(call.params.id ?? '', call.body.account_id as string | null)
    return { business: { business_id: call.params.id, account_id: call.body.account_id } }
  },
}

function startSignIn(call: RoutedCall, products: GoogleProduct[]): Answer {
  const state = randomUUID()
  const account_id = String(call.body.account_id ?? 'default')
  signIns.set(state, {
    finish() {
      const { google } = accountsOf(call)
      const known = google.find(account => account.account_id === account_id)
      const account = known ?? googleAccount(account_id, `${call.person.id}@${account_id}.example`, [])
      if (!known) google.push(account)
      for (const product of products) account.products.add(product)
      return { status: 'connected', account_id, email: account.email, products }
    },
  })
  return { state, auth_url: `http://${call.headers.host}/google-sign-in/${state}` }
}

function onAccount(answer: (account: FakeGoogleAccount, call: RoutedCall) => Answer) {
  return (call: RoutedCall) => {
    const account = accountsOf(call).google.find(({ account_id }) => account_id === call.params.id)
    return account ? answer(account, call) : refuse(404, 'Account not found')
  }
}

const productsIn = (named: unknown) => (Array.isArray(named) ? (named as GoogleProduct[]) : PRODUCTS)

const byProduct = <Value>(valueFor: (product: GoogleProduct) => Value) =>
  Object.fromEntries(PRODUCTS.map(product => [product, valueFor(product)]))

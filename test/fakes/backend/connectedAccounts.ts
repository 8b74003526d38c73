/** Each person's connected accounts, for as long as the stand-in lives. */
import type { GoogleProduct } from '../../../src/types'
import { type Mail, privateMail, workMail } from './mailboxes'
import type { RoutedCall } from './routing'

export interface FakeGoogleAccount {
  account_id: string
  email: string
  display_name: string
  products: Set<GoogleProduct>
  mails: Mail[]
}

export interface ConnectedAccounts {
  google: FakeGoogleAccount[]
  defaults: Partial<Record<GoogleProduct, string | null>>
  /** The Google account that is assigned to each business. */
  ofBusiness: Map<string, string | null>
  others: Set<string>
}

/** By the stand-in's computers, which tell one backend from another. */
const ofBackend = new WeakMap<object, Map<string, ConnectedAccounts>>()

export function accountsOf({
  computers,
  person,
}: Pick<RoutedCall, 'computers' | 'person'>): ConnectedAccounts {
  const people = ofBackend.get(computers) ?? new Map<string, ConnectedAccounts>()
  const accounts = people.get(person.id) ?? {
    google: [
      googleAccount('default', person.email, ['gmail', 'calendar', 'drive'], privateMail(person)),
      googleAccount('work', `${person.id}@acme.example`, ['gmail'], workMail(person)),
    ],
    defaults: {},
    ofBusiness: new Map(),
    others: new Set(['github']),
  }
  ofBackend.set(computers, people.set(person.id, accounts))
  return accounts
}

/** The named account, else the product's default. Undefined if it doesn't have the product. */
export function accountFor(accounts: ConnectedAccounts, product: GoogleProduct, named?: unknown) {
  const able = accounts.google.filter(({ products }) => products.has(product))
  const find = (id: unknown) => able.find(({ account_id }) => account_id === id)
  return named ? find(named) : (find(accounts.defaults[product]) ?? able[0])
}

export const googleAccount = (
  account_id: string,
  email: string,
  products: GoogleProduct[],
  mails: Mail[] = [],
): FakeGoogleAccount => ({
  account_id,
  email,
  display_name:
    account_id === 'default' ? 'Personal' : account_id.replace(/^./, first => first.toUpperCase()),
  products: new Set(products),
  mails,
})

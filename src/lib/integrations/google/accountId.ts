import { trimmedTextOf } from '../../base/json/fields'

/** Stands for the only account of a backend that names none. */
export const DEFAULT_ACCOUNT = 'default'

export const ACCOUNT_ID = /^[a-z0-9-]{1,32}$/

export const isAccountId = (value: unknown): value is string =>
  typeof value === 'string' && ACCOUNT_ID.test(value)

/** The account that a request names. Empty for none or an invalid one: the backend then chooses. */
export function chosenAccount(value: unknown): string {
  return value === DEFAULT_ACCOUNT ? DEFAULT_ACCOUNT : normalizeGmailAccountId(value)
}

/** The id of an account other than the default one, else empty. */
export function normalizeGmailAccountId(value: unknown): string {
  const id = trimmedTextOf(value)
  return isAccountId(id) && id !== DEFAULT_ACCOUNT ? id : ''
}

import { withoutId } from '../settings/requests'
import { failureText, plainErrorText } from '../ui/plainErrorText'

export interface SignInGate {
  /** With `code` the field for it is shown. */
  kind: 'idle' | 'code'
  code: string
  error: string
  /** Attempts in flight: to open the sign-in page, and to exchange a code. */
  opens: readonly number[]
  exchanges: readonly number[]
}

export const freshGate: SignInGate = { kind: 'idle', code: '', error: '', opens: [], exchanges: [] }

export type SignInGateAction =
  | { type: 'showCode'; id?: number }
  | { type: 'codeChanged'; code: string; id?: number }
  | { type: 'error'; error: string; id?: number }
  | { type: 'openStarted' | 'openFinished' | 'exchangeStarted' | 'exchangeFinished'; id: number }

export function signInGateReducer(gate: SignInGate, action: SignInGateAction): SignInGate {
  const { opens, exchanges } = gate
  if (action.type === 'openStarted') return { ...gate, error: '', opens: [...opens, action.id] }
  if (action.type === 'exchangeStarted') return { ...gate, error: '', exchanges: [...exchanges, action.id] }
  if (action.id !== undefined && ![...opens, ...exchanges].includes(action.id)) return gate
  switch (action.type) {
    case 'showCode':
      return { ...gate, kind: 'code' }
    case 'codeChanged':
      return { ...gate, code: action.code }
    case 'error':
      return { ...gate, error: action.error }
    default:
      return { ...gate, opens: withoutId(opens, action.id), exchanges: withoutId(exchanges, action.id) }
  }
}

/** A code that was copied from a page may be broken over lines. */
export const normalizeSignInCode = (text: string): string => text.replace(/\s/g, '')

export const isSignInCode = (code: string): boolean => /^[\w-]{20,128}$/.test(code)

export const INCOMPLETE_CODE = 'Paste the full code from your browser.'

export function signInErrorText(failure: unknown): string {
  const text = failureText(failure)
  if (/missing, expired, or already used/i.test(text)) return 'This sign-in expired. Sign in again.'
  if (/^Paste the full/i.test(text)) return INCOMPLETE_CODE
  return plainErrorText(text, 'That sign-in code did not work. Try again.')
}

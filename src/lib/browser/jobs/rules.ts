/**
 * Where a job may go and what it may touch. A page's text can talk the backend's agent into anything, so the rules are
 * here and no call can widen them. A click must be known to be harmless; everything else needs the person.
 */
import { httpsOrigin } from '../address'
import type { ElementDescription } from '../agent/clickGate'
import { normalizeWords, PRICE, RISKY_NAMES, riskyPath } from '../agent/riskWords'

/** Exact hosts. The first is where the person signs in. */
export const DEFAULT_ALLOWED_HOSTS = ['www.amazon.com', 'amazon.com', 'smile.amazon.com', 'a.co'] as const

/** Money, mail and passwords. No list of allowed hosts opens these domains or their subdomains. */
const DENIED_DOMAINS = [
  'pay.amazon.com',
  'aws.amazon.com',
  'paypal.com',
  'venmo.com',
  'coinbase.com',
  'chase.com',
  'bankofamerica.com',
  'wellsfargo.com',
  'accounts.google.com',
  'mail.google.com',
  'passwords.google.com',
  'icloud.com',
]

const ALWAYS_BLOCK_WORDS =
  /\b(rent|rental|buy|buying|purchase|delete|cancel|remove|subscribe|unsubscribe|terminate|confirm|place|pay|payment|checkout|check out|send|submit|order now|donate|transfer|trial|upgrade|end membership|1 click|one click)\b/

const NAVIGATIONAL_LABEL =
  /^(next|prev|previous|(go to (the )?)?(next|previous) page|page \d+|\d{1,3}|(see|show) (more|all|less)|(read|view) more|more|less|back|back to top|expand|collapse)$/

export type UrlVerdict =
  { ok: true; host: string } | { ok: false; reason: 'bad_url' | 'denied' | 'not_allowed' }

export function checkUrl(url: string, allowedHosts: readonly string[] = DEFAULT_ALLOWED_HOSTS): UrlVerdict {
  const host = hostOf(url)
  if (!host || !httpsOrigin(url)) return { ok: false, reason: 'bad_url' }
  if (DENIED_DOMAINS.some(domain => host === domain || host.endsWith(`.${domain}`)))
    return { ok: false, reason: 'denied' }
  return allowedHosts.includes(host) ? { ok: true, host } : { ok: false, reason: 'not_allowed' }
}

export type ClickRisk = 'price' | 'label' | 'name' | 'off_list' | 'address' | 'not_a_link'

/** Empty when the click is allowed. */
export function riskyClick(target: ElementDescription): ClickRisk | '' {
  if (target.missing) return ''
  const { tag, role, label = '', extra, href = '', isSubmit, isField } = target
  const words = normalizeWords(label)
  if (PRICE.test(label)) return 'price'
  if (ALWAYS_BLOCK_WORDS.test(words)) return 'label'
  if (RISKY_NAMES.test(normalizeWords(extra))) return 'name'
  if (tag === 'a' && /^https?:/i.test(href)) {
    if (!checkUrl(href).ok) return 'off_list'
    return riskyPath(href) ? 'address' : ''
  }
  const onlyMoves = role === 'tab' || (!isSubmit && !isField && NAVIGATIONAL_LABEL.test(words))
  return onlyMoves ? '' : 'not_a_link'
}

/** In `autocomplete`, the kind of a field may follow a section or "billing". */
export const secretField = (target: ElementDescription): boolean =>
  target.type === 'password' ||
  /(^|\s)(cc-|current-password|new-password|one-time-code)/i.test(target.autocomplete ?? '')

const hostOf = (url: string): string => (URL.canParse(url) ? new URL(url).hostname.replace(/\.$/, '') : '')

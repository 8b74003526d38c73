/** Checks a step of a job before it runs, and the page that it has led to. */
import type { Fields } from '../../base/json/fields'
import { DEFAULT_URL, normalizeUrl } from '../address'
import type { AgentBrowser, AgentCallResult } from '../agent/agentBrowser'
import type { ElementDescription } from '../agent/clickGate'
import { riskyPath } from '../agent/riskWords'
import { checkUrl, riskyClick, secretField } from './rules'

export const BROWSER_ACTIONS = new Set([
  'browser_open',
  'browser_read',
  'browser_find',
  'browser_click',
  'browser_type',
  'browser_press',
  'browser_scroll',
  'browser_back',
  'browser_screenshot',
])

export type JobBrowser = Pick<
  AgentBrowser,
  'call' | 'describe' | 'currentUrl' | 'takeBlockedNavigation' | 'clear'
>

/** In the backend's format. */
export interface StepResult {
  ok: boolean
  text?: string
  image_b64?: string
  error?: string
  blocked?: 'stopped' | 'busy' | 'host_not_allowed' | 'needs_approval'
}

const blocked = (kind: StepResult['blocked'], error: string): StepResult => ({
  ok: false,
  blocked: kind,
  error,
})

export const REFUSED = {
  host: blocked('host_not_allowed', 'That site is not on the allowed list for Nuvro on this Mac.'),
  approval: blocked(
    'needs_approval',
    'This step would buy, pay, send, or submit something. Nuvro on this Mac does not do that without the person.',
  ),
  secret: blocked(
    'needs_approval',
    'This field takes a password or card details. Nuvro on this Mac does not type those.',
  ),
  stopped: blocked('stopped', 'Stopped on the Mac by the person.'),
  busy: blocked('busy', 'The person is using the Nuvro browser window right now. Try again in a minute.'),
}

export async function runAction(browser: JobBrowser, name: string, given: Fields): Promise<StepResult> {
  const opens = name === 'browser_open'
  if (!opens && (await leftPageOffList(browser))) return REFUSED.host
  browser.takeBlockedNavigation()

  const args = opens ? { url: normalizeUrl(given.url) ?? '' } : given
  const refusal = await GATES[name]?.(args, browser)
  if (refusal) return refusal
  const answer = await browser.call(name, args)
  return (await guardAfter(browser)) ?? mapResult(answer)
}

type Gate = (args: Fields, browser: JobBrowser) => Promise<StepResult | undefined>

const GATES: Record<string, Gate> = {
  async browser_open({ url }) {
    if (!checkUrl(String(url)).ok) return REFUSED.host
    if (riskyPath(String(url))) return REFUSED.approval
  },
  async browser_click({ ref }, browser) {
    const risk = riskyClick(await browser.describe(ref))
    if (risk) return risk === 'off_list' ? REFUSED.host : REFUSED.approval
  },
  async browser_type({ ref, submit }, browser) {
    const target = await browser.describe(ref)
    if (secretField(target)) return REFUSED.secret
    if (submit && enterIsRisky(target)) return REFUSED.approval
  },
  async browser_press({ key }, browser) {
    if (key !== 'Enter' && key !== 'Space') return
    const focused = await browser.describe()
    if (key === 'Enter' ? enterIsRisky(focused) : riskyClick(focused)) return REFUSED.approval
  },
}

const enterIsRisky = (target: ElementDescription): boolean => Boolean(target.inForm || riskyClick(target))

async function guardAfter(browser: JobBrowser): Promise<StepResult | undefined> {
  const refusedAddress = browser.takeBlockedNavigation()
  if ((await leftPageOffList(browser)) || refusedAddress) return REFUSED.host
}

async function leftPageOffList(browser: JobBrowser): Promise<boolean> {
  const url = browser.currentUrl()
  if (!url || url === DEFAULT_URL || checkUrl(url).ok) return false
  await browser.clear()
  return true
}

function mapResult(answer: AgentCallResult): StepResult {
  if (!answer.ok) return answer
  const { text, image } = answer
  return { ok: true, ...(text && { text }), ...(image && { image_b64: image }) }
}

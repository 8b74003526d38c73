/** Names and texts for campaigns. Pages use them too. */
import type { CampaignState, CheckScore, TestReading } from '../../../types'
import { recordOf, textOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { lineStart, oneLine, withoutMarkdown } from '../../base/text/plainText'

export const CAMPAIGN_ID = /^cmp-[a-z0-9-]{1,80}$/
export const LEAD_PATTERN = /^[a-z0-9][a-z0-9-]{0,40}$/

/** The most active state first. */
export const CAMPAIGN_STATES = [
  'running',
  'needs_you',
  'queued',
  'resting',
  'paused',
  'out_of_budget',
  'done',
] as const satisfies CampaignState[]

export const nameOf = (slug: string | null | undefined): string =>
  capitalizeLabel((slug ?? '').replace(/[-_]+/g, ' ').trim()) || 'The lead'

/** Removes Markdown and the agents' notes to themselves, as the screen shows plain sentences. */
export function plain(text: unknown, max = 600): string {
  const cut = lineStart(
    textOf(text)
      .replace(/\*\*|__|`/g, '')
      .replace(/^\s*(?:Receipt|Next tick|Next)\b\s*:?\s*/i, '')
      .replace(/next_push:\s*/i, ''),
    max,
  )
  if (!cut || /[.!?)"”]$/.test(cut)) return cut
  const lastEnd = Math.max(...['. ', '! ', '? '].map(end => cut.lastIndexOf(end)))
  return lastEnd > cut.length * 0.4 ? cut.slice(0, lastEnd + 1) : `${cut.trimEnd()}…`
}

export function scoreOf(summary: unknown): CheckScore | null {
  const [, pass, fail] = /pass +(\d+), *fail +(\d+)/i.exec(textOf(summary)) ?? []
  return pass ? { pass: Number(pass), total: Number(pass) + Number(fail) } : null
}

export const checksOf = (outputTail: unknown): TestReading['checks'] =>
  textOf(outputTail)
    .split('\n')
    .map(line => line.trim())
    .filter(line => /^[✓✗✔✖]/.test(line))
    .slice(0, 12)
    .map(line => ({
      ok: /^[✓✔]/.test(line),
      text: oneLine(withoutMarkdown(line.slice(1)), 120),
    }))

/** One run of a campaign's test, from the tool's record of it. */
export function readingOf(reading: unknown): TestReading {
  const { passed, summary, output_tail } = recordOf(reading)
  return { passed: passed === true, score: scoreOf(summary), checks: checksOf(output_tail) }
}

/** The lead, then the other seated members. */
export const partyOf = (campaign: { owner: string; seats: { member: string }[] }): string[] =>
  [...new Set([campaign.owner, ...campaign.seats.map(seat => seat.member)])].filter(Boolean)

export const isRunning = (mission: { status: string }): boolean => mission.status === 'running'

export const hasFailed = ({ outcome }: { outcome: string | null }): boolean =>
  outcome === 'failed' || outcome === 'reverted' || outcome === 'fault'

/** Validates the tool's record of a campaign, which is shown only as a whole. */
import * as z from 'zod/mini'
import { CAMPAIGN_ID, CAMPAIGN_STATES } from '../../../../lib/apps/zeroDizevudi/words'
import type { CampaignView } from '../../../../types'

const text = z.string()
const nullableText = z.nullable(text)
const count = z.int().check(z.nonnegative())
const money = z.number()
const present = z.custom(value => value !== undefined)

// The tool may add statuses, outcomes, stop reasons and confidences: unknown ones aren't drawn.
const Mission = z.object({
  id: text,
  member: nullableText,
  status: text,
  outcome: nullableText,
  reason: z.optional(text),
  cost_usd: z.nullable(money),
  estimate_usd: z.nullable(money),
  steps: count,
  kept: count,
  reverted: count,
})

const Campaign = z.object({
  id: text.check(z.regex(CAMPAIGN_ID)),
  title: text,
  judge: text,
  owner: text,
  standing: present,
  bet: z.nullable(z.object({ text, wrong_if: z.nullish(text) })),
  parent: nullableText,
  home: text,
  created_from: nullableText,
  seats: z.array(z.object({ member: text })),
  state: z.enum(CAMPAIGN_STATES),
  stop_reason: nullableText,
  answer: z.object({ text: nullableText, confidence: text }),
  budget: z.object({ total: money, spent: money, reserved: money, available: money }),
  asks: z.array(z.object({ id: text, question: text })),
  missions: z.array(Mission),
  judge_runs: count,
  judge_due: present,
  last_judge: z.nullable(z.object({ passed: z.boolean() })),
  warnings: z.array(z.unknown()),
})

/** Throws a sentence that names the first wrong field. */
export function parseCampaignView(record: unknown): CampaignView {
  const checked = Campaign.safeParse(record)
  if (checked.success) return checked.data
  const path = ['view', ...(checked.error.issues[0]?.path ?? [])].join('.')
  throw new Error(`This campaign’s record can’t be read (${path}). Updating nuvro may help.`)
}

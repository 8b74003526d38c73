/**
 * What the record of a run says about its engine: at a usage limit, not usable at all, or refusing the chosen model.
 * A hold keeps a member from running into the same wall again. Holds travel in records; nothing is kept here.
 */
import type { Message } from '../../../types'
import { HOUR_MS } from '../../base/durations'
import { firstText, recordOf, textOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { rejectedModel } from '../../engines/codex/rejectedModel'
import { agentName } from '../../engines/engineFacts'
import type { DeskEdit } from '../desk/deskEdit'

const HOLD_MS = 6 * HOUR_MS

const USAGE_LIMIT =
  /(?:reached|hit) your .{0,60}limit|usage limit|rate[ -]?limit|out of (?:(?:extra )?usage|credits)|quota exceeded|insufficient_quota/i
const UNAVAILABLE =
  /spawn .*ENOENT|model_not_found|unknown model|model (?:is )?not (?:found|supported|available)|not logged in|authentication (?:failed|required)|invalid_api_key/i

const MODEL_TIERS = ['fable', 'opus', 'sonnet', 'haiku']

/** Small, as later records copy it: a run that started no engine must not erase a limit. */
export interface EngineHold {
  engine: string
  model: string | null
  at: string
  /** Not at a limit: it is missing, signed out or refuses the model. */
  unavailable?: true
}

export function usageLimitHit(record: unknown): boolean {
  const { ok, status, agent } = recordOf(record)
  const run = recordOf(agent)
  if (lower(status) === 'rate_limited' || ['rate_limited', 'usage_limit'].includes(lower(run.failure_class)))
    return true
  const output = [run.output, run.stderr, run.error, run.retry_first_output, run.retry_first_error]
  return (ok === false || lower(status) === 'failed') && USAGE_LIMIT.test(output.map(textOf).join('\n'))
}

export function limitFromReceipt(record: unknown, now = Date.now()): EngineHold | null {
  const { engine, model } = recordOf(recordOf(record).agent)
  if (!lower(engine) || !usageLimitHit(record)) return null
  const at = firstText(recordOf(record), ['finished_at', 'finishedAt']) || new Date(now).toISOString()
  return { engine: lower(engine), model: textOf(model) || null, at }
}

/** Another model, or the same one some hours later, gets a fresh attempt. */
export function activeMemberEngineHold(
  { agent, model }: { agent: string | null; model?: string | null },
  hold: EngineHold | null | undefined,
  now = Date.now(),
): boolean {
  if (!hold || hold.engine !== agent || (model && hold.model && model !== hold.model)) return false
  const age = now - Date.parse(hold.at)
  return age >= 0 && age <= HOLD_MS
}

export function unavailableMemberEngine(agent: unknown): boolean {
  const { ok, signal, timed_out, error, stderr } = recordOf(agent)
  if (ok || signal || timed_out) return false
  return UNAVAILABLE.test([error, stderr].filter(Boolean).join(' ').slice(-2000))
}

export function rejectedMemberModel(record: unknown): string | null {
  const { status, reason, rejected_model, agent } = recordOf(record)
  if (reason === 'model_unavailable') return textOf(recordOf(rejected_model).model) || null
  const { engine, model, output } = recordOf(agent)
  const hasCodexFailed = status === 'failed' && reason === 'exited 1' && engine === 'codex'
  return (hasCodexFailed && rejectedModel(textOf(output)) && textOf(model)) || null
}

/** Turning the keep-working switch on again lifts it. */
export function modelSelectionHold(record: unknown, model: string | null, enabledAt?: string | null) {
  const { rejected_model, finished_at } = recordOf(record)
  const block = recordOf(rejected_model ?? { model: rejectedMemberModel(record), at: finished_at })
  const at = textOf(block.at)
  if (!model || block.model !== model) return null
  return enabledAt && !(Date.parse(at) >= Date.parse(enabledAt)) ? null : { model, at }
}

export function modelSelectionOutcome(model: string) {
  const waitingOn = `Codex cannot use ${model} with this account`
  const waitFix = 'Choose another model in this chat.'
  return {
    status: 'waiting',
    statusLabel: 'Choose a model',
    waitingOn,
    waitFix,
    waitCode: 'model_unavailable',
    needsOwner: true,
    text: `${waitingOn}. ${waitFix}`,
  } as const
}

export function engineLabel(engine: unknown, model?: unknown): string {
  const name = agentName(lower(engine)) ?? (lower(engine) === 'nuvro' ? 'Nuvro' : 'The engine')
  const tier = MODEL_TIERS.find(known => lower(model).includes(known))
  return tier ? `${name} ${capitalizeLabel(tier)}` : name
}

/** One note for each limit, however many runs meet it. */
export function appendEngineLimitNote(stored: Message[], message: Message, hold: EngineHold): DeskEdit {
  const engineLimitKey = JSON.stringify([hold.engine, hold.model, hold.at].map(textOf))
  const isTold = stored.some(
    ({ meta }) => meta?.kind === 'member_engine_note' && meta.engineLimitKey === engineLimitKey,
  )
  const upserted = isTold ? [] : [{ ...message, meta: { ...message.meta, engineLimitKey } }]
  return { messages: [...stored, ...upserted], upserted, removedIds: [] }
}

const lower = (value: unknown) => textOf(value).toLowerCase()

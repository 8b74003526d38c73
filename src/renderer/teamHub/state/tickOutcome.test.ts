import { expect, test } from 'vitest'
import { keepWorkingOutcome } from '../../../lib/memberRuns/alwaysOn/keepWorkingRecord'
import { endingOf, type TickEnding } from '../../../lib/memberRuns/receipt/tickEnding'
import { memberRunFinalOutcome } from '../../../lib/members/runChat/outcome'
import { memberTickChatMessage } from '../../../lib/members/ticks/tickLine'
import { tickNotice } from './tickOutcome'

const engine = (fields = {}) => ({
  agent: { engine: 'claude', started_at: 'T', command: 'claude', ...fields },
})
const failed = (fields = {}) => ({ ok: false, status: 'failed', reason: 'exited 1', ...engine(fields) })
const lostModel = { reason: 'model_unavailable', rejected_model: { model: 'm1' } }
const waits = { wake: { decision: 'wait', reason: 'open_experiment_proposed' } }

const RECEIPTS: Record<TickEnding, object> = {
  changed: { status: 'operated', useful_change: true, summary: 'Oiled the pump', ...engine() },
  // Its engine was started although the wake had said wait.
  nothing_changed: { status: 'operated', useful_change: false, ...waits, ...engine() },
  worked: { status: 'live_proof', useful_change: false, ...engine() },
  planned: { status: 'planned', reason: 'dry_run_plan_ready' },
  needs_person: { status: 'needs_user', needs_user: true, ask: 'Which bed?', ...waits },
  model_refused: { ...failed(), ...lostModel, needs_user: true, ask: 'Choose another model' },
  asleep: { status: 'stopped', reason: 'operator_stopped', agent: null },
  busy: { status: 'skipped', reason: 'member_already_running' },
  costs_others: { status: 'skipped', reason: 'switched_on_by_another' },
  idle: { status: 'idle' },
  waits: { status: 'waiting', reason: 'no_product_score_target' },
  no_money: { status: 'budget_hold', reason: 'budget_exceeded' },
  money_unknown: { status: 'budget_hold', reason: 'accounting_locked' },
  engine_at_limit: { status: 'deferred', reason: 'rate_limit' },
  engine_unreachable: { status: 'deferred', reason: 'codex_transport_outage' },
  stopped: { ...failed(), status: 'stopped', reason: 'stopped early after 5s' },
  out_of_time: {
    ...failed({ output: 'On the usage limit' }),
    status: 'timed_out',
    reason: 'killed after 2s',
  },
  out_of_money: { ...failed(), status: 'timed_out', reason: 'stopped at its budget of $4; it carries …' },
  rate_limited: { ...failed(), status: 'rate_limited', reason: 'operate_rate_limited' },
  out_of_usage: failed({ output: 'You have hit your weekly limit' }),
  model_lost: { ...failed(), ...lostModel, keep_working: true },
  signed_out: failed({ output: 'Not logged in · Please run /login' }),
  not_installed: failed({ error: 'spawn claude ENOENT' }),
  blocked: { ok: false, status: 'blocked', reason: 'not_confirmed' },
  failed: { ...failed(), reason: 'API Error: 529' },
}

/** How it ended | its card | what it is to a member who keeps working | the hub's notice | the desk's line, if nobody watched. */
const TOLD = `
changed | Done | progress | Ada finished one job. | Finished: Oiled the pump.
nothing_changed | Nothing changed | no_progress | Ada ran one tick. | –
worked | Nothing changed | progress | Ada ran one tick. | –
planned | Nothing changed | – | Ada ran one tick. | –
needs_person | Waiting on you | needs_you | Ada needs you: Which bed? | –
model_refused | Choose a model | needs_you | Codex cannot use m1 with this account. Choose another model in this chat. | Choose another model. Needs your call.
asleep | Stopped | stopped | Ada did not start, because they were put to sleep. | –
busy | Nothing changed | no_progress | Ada did not start, because it is already working on something. | –
costs_others | Nothing changed | no_progress | Ada did not start, because it would use your Nuvro credits, and you haven’t switched it on yourself. | –
idle | Nothing changed | no_progress | Ada did not start, because there was nothing ready to work on. | –
waits | Nothing changed | – | Ada did not start, because no product score target. | –
no_money | Nothing changed | – | Ada did not start, because its daily spend limit allows no run now. | –
money_unknown | Nothing changed | – | Ada did not start, because its spending could not be checked. | –
engine_at_limit | Nothing changed | – | Ada did not start, because its engine is at a usage limit. | –
engine_unreachable | Nothing changed | – | Ada did not start, because its engine could not be reached. | –
stopped | Stopped | stopped | Stopped before finishing. | Stopped before finishing.
out_of_time | Ran out of time | progress | Ran out of time before finishing. The next run picks up from here. | Stopped: Ran out of time.
out_of_money | Spend limit reached | progress | Used up what was left for today. The next run picks up from here. | Stopped: Spend limit reached.
rate_limited | Out of usage | – | Claude is out of usage. Nothing changed. It can try again after the limit resets. | Stopped: Out of usage.
out_of_usage | Out of usage | no_progress | Claude is out of usage. Nothing changed. It can try again after the limit resets. | Stopped: Out of usage.
model_lost | Model unavailable | no_progress | m1 is unavailable. | Stopped: Model unavailable.
signed_out | Signed out | no_progress | Claude is signed out. Sign in again in Settings, under Engines. | Stopped: Signed out.
not_installed | Not installed | no_progress | Claude isn’t on this computer. Install it in Settings, under Engines, or choose another engine. | Stopped: Not installed.
blocked | Failed | no_progress | Failed: not confirmed. Nothing changed. | –
failed | Failed | no_progress | Failed: API Error: 529. Nothing changed. | Stopped: API Error: 529.
`

test('all tell the same of a tick, also of an older one whose receipt has no code', () => {
  const told = Object.entries(RECEIPTS).map(([ending, fields]) => {
    const older = { schema: 'nuvro.member_operate.v1', member: 'ada', ok: true, ...fields }
    const tell = (receipt: typeof older) =>
      [
        endingOf(receipt).code,
        memberRunFinalOutcome({ receipt, durationMs: 0 }).statusLabel,
        keepWorkingOutcome(receipt)?.kind ?? '–',
        tickNotice('Ada', receipt),
        memberTickChatMessage(receipt)?.text ?? '–',
      ].join(' | ')
    expect(tell({ ...older, ...{ ending } })).toBe(tell(older))
    return `${tell(older)}\n`
  })
  expect(`\n${told.join('')}`).toBe(TOLD)
})

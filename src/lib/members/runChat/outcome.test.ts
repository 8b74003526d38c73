import { expect, test } from 'vitest'
import { memberNextRunText, type NextRun } from './nextRunText'
import { memberRunFinalOutcome, type RunEnd } from './outcome'

const ended = (end: Partial<RunEnd>) => memberRunFinalOutcome({ code: 0, durationMs: 5000, ...end })
const commit = (kind: string, ...real_paths: string[]) => ({ kind, real_paths })
const SAVED = { commits: [commit('real', 'a')] }
const NOTHING = 'Nothing changed this run, because'

test.each<[Partial<RunEnd>, string]>([
  [{ stoppedByPerson: true, receipt: { useful_change: true } }, 'Stopped. You turned off work continuously.'],
  [{ signal: 'SIGKILL', durationMs: 5 }, 'Stopped before finishing. What was done until then is kept.'],
  [{ code: 143 }, 'Stopped before finishing. What was done until then is kept.'],
  [{ durationMs: 300 }, 'Failed to start. Nothing changed.'],
  [
    { code: 1, errorLine: 'TypeError: x at /a/b.js:1:2' },
    'Failed before it could report back. What was done until then is kept.',
  ],
  [
    { code: null, errorLine: 'The valve is shut.', errorFix: 'Open it.' },
    'Failed before it could report back: the valve is shut. Open it.',
  ],
  [
    { code: 1, errorLine: "ENOSPC: no space left on device, open '/p/nuvro/runs/member-operate-ada-1.json'" },
    'Failed before it could report back: the disk is full. Free up disk space.',
  ],
  [{}, `${NOTHING} it ended without reporting any work.`],
])('a run ends: %j', (end, text) => {
  expect(ended(end).text).toBe(text)
})

const rejected = { reason: 'model_unavailable', rejected_model: { model: 'm1' } }

test.each([
  [{ ...rejected, keep_working: true }, 'Model unavailable', 'm1 is unavailable.'],
  [
    { ...rejected, keep_working: true, needs_user: true },
    'Choose a model',
    'Codex cannot use m1 with this account. Choose another model in this chat.',
  ],
  [
    { blocked_on_human: true, human_ask: 'Which *bed* first?' },
    'Waiting on you',
    'Waiting on you: which bed first.',
  ],
  [
    { status: 'NEEDS_USER', reason: 'goal_mission_terminal:done' },
    'Waiting on you',
    'Waiting on you: its goal is tied to work that already finished. Reply with a new goal.',
  ],
  [{ reason: 'operator_stopped', agent: { ok: false } }, 'Stopped', 'Stopped before finishing.'],
  ...[{ stderr: 'Not logged in' }, { output: '{"message":"unexpected status 401 Unauthorized"}' }].map(
    (said): [object, string, string] => [
      { ok: false, reason: 'exited 1', agent: { engine: 'codex', ...said } },
      'Signed out',
      'Codex is signed out. Sign in again in Settings, under Engines.',
    ],
  ),
  [
    { ok: false, keep_working: true, agent: { engine: 'claude', error: "You're out of extra usage" } },
    'Out of usage',
    'Claude is out of usage. Nothing changed. The next check can use Nuvro Fast.',
  ],
  [
    { ok: false, agent: { engine: 'claude', error: 'usage limit' }, run_progress: SAVED },
    'Out of usage',
    'Claude is out of usage. Changed a in 1 saved change. It can try again after the limit resets.',
  ],
  [
    {
      ok: false,
      reason: 'API Error: 529',
      run_progress: SAVED,
      execution_worktree: { branch: 'codex/member-operate/ada' },
    },
    'Failed',
    'Failed: API Error: 529. Changed a in 1 saved change. It isn’t in the project yet: ask in a chat here to merge codex/member-operate/ada.',
  ],
  [
    { ok: false, status: 'timed_out' },
    'Ran out of time',
    'Ran out of time before finishing. The next run picks up from here.',
  ],
  [
    { ok: false, status: 'timed_out', reason: 'stopped at its budget of $4.3; member branch carries …' },
    'Spend limit reached',
    'Used up what was left for today. The next run picks up from here.',
  ],
  [
    { ok: false, status: 'failed', agent: { engine: 'claude', error: 'Not logged in · Please run /login' } },
    'Signed out',
    'Claude is signed out. Sign in again in Settings, under Engines.',
  ],
  [
    { ok: false, status: 'failed', agent: { engine: 'grok', error: 'Not logged in' } },
    'Signed out',
    'Grok is signed out. Sign in again in a terminal.',
  ],
  [
    { ok: false, status: 'failed', agent: { engine: 'codex', error: 'spawn codex ENOENT' } },
    'Not installed',
    'Codex isn’t on this computer. Install it in Settings, under Engines, or choose another engine.',
  ],
  [{ ok: false, reason: 'API Error: 529' }, 'Failed', 'Failed: API Error: 529. Nothing changed.'],
  [{ ok: false, reason: 'agent_exit_2' }, 'Failed', 'The engine stopped before reporting a result.'],
  [{ status: 'failed', reason: 'wake_failed' }, 'Failed', 'Failed: wake failed. Nothing changed.'],
  [
    {
      ok: false,
      reason: 'worktree_isolation_failed:worktree_add_failed',
      error:
        "fatal: could not create leading directories of '/srv/.agent-worktrees/app/ada': Permission denied",
    },
    'Failed',
    'Failed: teammates work in a folder beside the project, and you may not write there. Nothing changed.',
  ],
  [
    {
      ok: false,
      reason: 'worktree_isolation_failed:worktree_add_failed',
      error:
        "fatal: cannot lock ref 'refs/heads/codex/member-operate/ada': 'refs/heads/codex' exists; cannot create it",
    },
    'Failed',
    'Failed: teammates’ branches begin with “codex/”, which git can’t have beside your branch “codex”. Rename that one. Nothing changed.',
  ],
  [
    { ok: false, reason: 'worktree_isolation_failed:not_a_git_repo' },
    'Failed',
    'Failed: teammates keep their work with git, and this folder is no git repository yet. Nothing changed. Ask in a chat here to make it one and to commit what there is.',
  ],
  [
    {
      useful_change: true,
      task_evidence_changed: true,
      run_progress: {
        commits: [commit('real', 'x/a', 'b'), commit('note_only', 'z'), commit('real', 'y/a', 'c', 'd', 'e')],
      },
    },
    'Done',
    'Done. Changed a, b, c and 2 more in 2 saved changes. Moved its task forward.',
  ],
  [{ useful_change: true, summary: 'Finished: the pump runs!' }, 'Done', 'Done. The pump runs.'],
  [
    { keep_working: true, preferred_engine_hold: { engine: 'nuvro' }, useful_change: true },
    'Done',
    'Done. Finished a piece of work.',
  ],
  [
    { useful_change: true, summary: 'Merged it', next_step: 'TRQ-1: the pump.' },
    'Done',
    'Done. Finished a piece of work on the pump.',
  ],
  [
    { status: 'operated', selected_target: 'the pump', target_backoff: { rotated_to: 'the valve.' } },
    'Nothing changed',
    `${NOTHING} the work on the pump produced no saved change and no task update. Next run tries the valve.`,
  ],
])('the receipt %j reads "%s"', (receipt, statusLabel, text) => {
  const outcome = ended({ receipt })
  expect(outcome).toMatchObject({ statusLabel, text })
  expect(outcome.heldBecause).toBeUndefined()
})

test.each([
  ['skipped', 'member_already_running', 'it is already working on something'],
  ['deferred', 'codex_transport_outage', 'its engine could not be reached'],
  ['budget_hold', 'budget_exceeded', 'its daily spend limit allows no run now'],
  ['budget_hold', 'accounting_corrupt', 'its spending could not be checked'],
  ['waiting', 'wake_said_wait', 'there was nothing ready to work on'],
  ['waiting', 'wake_said_wait', 'it is paused on a full tank', { decision: 'wait', reason: 'a_full_tank' }],
])('a run that started no engine names the cause: %s, %s', (status, reason, cause, wake?: object) => {
  expect(ended({ receipt: { ok: true, status, reason, wake, selected_target: 'the pump' } })).toMatchObject({
    text: `${NOTHING} ${cause}.`,
    heldBecause: cause,
  })
})

test.each([
  [{ engine: 'claude' }, 'Claude is at its limit'],
  [{ engine: 'claude', unavailable: true }, 'Claude could not be used'],
  [null, 'Its own engine could not be used'],
])('a run that moved to credits because of %j says so, and so does the line after it', (hold, because) => {
  const brain = { model_source: 'nuvro_credit_fallback' }
  const receipt = { useful_change: true, brain, agent: {}, preferred_engine_hold: hold }
  const outcome = ended({ receipt })
  expect(outcome.text).toBe(`Done. Finished a piece of work. ${because}. This ran on Nuvro credits.`)
  expect(memberNextRunText({ outcome })).toBe(`Next run soon. ${because}, so runs use Nuvro credits.`)
  expect(ended({ receipt: { ...receipt, agent: null } }).text).not.toContain('credits')
})

const nextAt = new Date(2026, 0, 1, 0, 5).getTime()

test.each<[NextRun, string]>([
  [{}, 'Next run soon.'],
  [
    { nextAt, startError: 'The valve is shut' },
    'Could not start: the valve is shut. Trying again at 12:05 AM.',
  ],
  [{ nextAt, outcome: ended({ code: 1 }) }, 'Last run did not finish. Trying again at 12:05 AM.'],
  [{ nextAt, outcome: ended({}), noChangeStreak: 1 }, 'Next run at 12:05 AM.'],
  [
    { outcome: ended({}), noChangeStreak: 2 },
    'Nothing changed in the last 2 runs. Next run soon tries something different.',
  ],
  [
    { nextAt, outcome: ended({ receipt: { needs_user: true, ask: 'Run nuvro task list' } }) },
    'Waiting on you: it needs you before it can go on. Reply to say what to do next.',
  ],
])('between runs %#', (next, text) => {
  expect(memberNextRunText(next)).toBe(text)
})

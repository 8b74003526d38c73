import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { Fields } from '../../base/json/fields'
import { ambientJobReceipt } from './evidence'
import { delegateAmbientJob } from './handoff'
import { ambientJobMembers, parseAmbientJobMember } from './members'
import { isOutward } from './routing'
import { ambientJobUpdate } from './truth'

const [BEFORE, HANDOFF] = ['2026-09-25T09:59:59.000Z', '2026-09-25T10:00:00.000Z']
const job = {
  ...{ id: '1', title: 'Write the note', status: 'delegated', sessionAt: '', taskId: 'T-1' },
  ...{ owner: 'ada', engine: 'codex', claimedAt: HANDOFF, delegatedAt: HANDOFF },
}

test('a member is read from lines that people wrote by hand', () => {
  const lines = ['role: "Writer" # mostly', 'model:', 'effort: high', 'description:', '  On the next line']
  const approvals = [
    'rules:',
    '  approval-required: [send, deploy]',
    '    - publish it',
    'tools:',
    '  - browser',
  ]
  expect(parseAmbientJobMember('ada', ['---', ...lines, ...approvals, '---'].join('\r\n'))).toMatchObject({
    ...{ role: 'Writer', model: null, effort: 'high', description: 'On the next line', agent: 'codex' },
    approvalRequired: ['send', 'deploy', 'publish'],
  })
})

test('only active members with an engine take jobs', async () => {
  const root = temporaryFolder()
  const team = { ada: '', bo: 'status: Paused', cy: 'executable: no', di: 'runner: manual', ed: '', _fay: '' }
  for (const [slug, line] of Object.entries(team))
    writeTree(root, { [`nuvro/team/${slug}/MEMBER.md`]: `---\n${line}\n---\n` })
  const slugs = async () => (await ambientJobMembers(root)).map(({ slug }) => slug)
  expect(await slugs()).toEqual(['ada', 'ed'])
  writeTree(root, { 'nuvro/team/ROSTER.json': '{"active":["bo"," ed "]}' })
  expect(await slugs()).toEqual(['ed'])
})

test('outward words', () => {
  const outward = [
    'Sending it',
    'a texture pack',
    'E-mail Bo',
    'signing up',
    'cancelled',
    'replies',
    'call Bo',
  ]
  const harmless = ['resend nothing', 'fix the callback', 'the scheduler', 'replay it']
  expect([...outward, ...harmless].filter(title => isOutward({ title }))).toEqual(outward)
})

const plan = { planned_at: 1, objective: 'a', exit_condition: 'b', verify: 'c' }

test.each<[string, Fields, string[]]>([
  ['task_unavailable', { id: 'T-2' }, []],
  ['wrong_workspace', { workspace_root: '/elsewhere' }, []],
  ['task_not_startable', { status: 'review' }, []],
  ['owner_conflict', { status: 'claimed', claimed_by: 'bo', metadata: { assigned_to: 'ada' } }, []],
  ['already_do', { status: 'claimed', claimed_by: 'ada', metadata: { ...plan, stage: 'do' } }, []],
  ['do', { metadata: plan }, ['do']],
  ['do', { metadata: { ...plan, verify: ' ' } }, ['plan', 'do']],
])('a handoff ends as %s', async (code, task, verbs) => {
  const run = vi.fn(async (_: string, [verb]: string[]) =>
    verb === 'show' ? { id: 'T-1', status: 'open', ...task } : { ok: true, code: verb },
  )
  expect(await delegateAmbientJob('/garden', job, run)).toMatchObject({ code, ok: code.endsWith('do') })
  expect(run.mock.calls.slice(1).map(([, args]) => args[0])).toEqual(verbs)
})

const proven = (name: string, status = 'done') => ({
  status,
  review: { proof: `npm test, nuvro/runs/${name}.json.` },
})
const loop = (status: string, more = {}) => ({
  member: 'ada',
  finished_at: HANDOFF,
  task_id: 7,
  status,
  ...more,
})
const accepted = { approval_status: 'accepted', accepted_at: 1, accepted_by: 'robin' }
const UNPROVEN = { status: 'unverified', error: 'The task has no checkable proof yet', proof: null }

test.each<[string, Fields, object | null, Fields]>([
  ['a passing receipt', proven('good'), null, { status: 'done', artifacts: ['nuvro/runs/good.json'] }],
  ['a task up for review', proven('good', 'review'), null, { status: 'review' }],
  ['no receipt', proven('missing'), null, UNPROVEN],
  ['a receipt from before the handoff', proven('early'), null, UNPROVEN],
  ['a check that failed', proven('failed'), null, UNPROVEN],
  ['the receipt of another task', proven('other'), null, UNPROVEN],
  ['a link out of the project', proven('link'), null, UNPROVEN],
  ['a path that climbs', proven('../runs/good'), null, UNPROVEN],
  ['the yes of the person', { ...proven('missing', 'review'), metadata: accepted }, null, { status: 'done' }],
  [
    'a cancelled task',
    { status: 'Cancelled' },
    loop('completed'),
    { status: 'failed', error: 'Task is cancelled' },
  ],
  ['another owner', { claimed_by: 'bo' }, loop('failed'), { status: 'delegated', owner: 'bo', engine: null }],
  ['a finished run', {}, loop('completed'), { error: 'The member finished but the task has no proof yet' }],
  ['a failed run', {}, loop('idle', { ok: false }), { status: 'failed', error: 'Member run failed' }],
  ['an earlier run', {}, loop('failed', { finished_at: BEFORE }), { status: 'delegated' }],
  ['a run on other work too', {}, loop('failed', { active_goal: { task_id: 8 } }), { status: 'delegated' }],
])('what a job may claim after %s', async (_, task, latest, expected) => {
  const [root, outside] = [temporaryFolder(), temporaryFolder()]
  const receipt = (more = {}) =>
    JSON.stringify({
      schema: 'nuvro.task_receipt.v1',
      task_id: 7,
      at: HANDOFF,
      result: { passed: true, exit: 0 },
      ...more,
    })
  writeTree(outside, { 'good.json': receipt() })
  writeTree(root, {
    'nuvro/runs/good.json': receipt(),
    'nuvro/runs/early.json': receipt({ at: BEFORE }),
    'nuvro/runs/failed.json': receipt({ result: { passed: true, exit: 1 } }),
    'nuvro/runs/other.json': receipt({ task_id: 8 }),
    '.nuvro/state/member-loops/ada.latest.json': JSON.stringify(latest),
  })
  symlinkSync(join(outside, 'good.json'), join(root, 'nuvro/runs/link.json'))
  const runNuvroTaskCommand = async () => ({ id: 7, display_id: 'T-1', status: 'open', ...task })
  const read = await ambientJobReceipt({ runNuvroTaskCommand, ledgerFile: join(root, 'none') }, root, job)
  const updated = { ...job, ...ambientJobUpdate(job, read) }
  expect(updated).toMatchObject(expected)
  expect(ambientJobUpdate(updated, { ...read, receipt: null })).toBeNull()
})

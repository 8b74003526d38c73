import { expect, test } from 'vitest'
import { newOrbJob, orbRunEvidence, orbTaskStatusFromProjection } from './orbJobs'
import { buildOrbThinkingPrompt } from './orbPrompt'
import { orbThinkingReducer } from './orbThinking'
import { parseOrbTurn } from './orbTurn'

const choices = [
  { label: 'Fix {x', message: 'Fix "}"' },
  { label: 'Wait', message: 'Wait' },
]
const handoff = { member: 'Ava', title: 'Water', instruction: 'Water the beans', result: 'Wet beans' }
const reply = (more = {}) => JSON.stringify({ text: 'Go.', choices, handoff, ...more })

test.each([
  [`Here: ${reply()} and {more}`, {}, 'ava'],
  [`\`\`\`JSON\n${reply()}\n\`\`\``, { roster: ['AVA'] }, 'ava'],
  [reply({ artifact: '```sh\nls\n```' }), { roster: ['basil'] }, undefined],
  [reply(), { discovery: true }, undefined],
  [reply({ handoff: { ...handoff, result: ' ' } }), {}, undefined],
])('reply %# is a turn, with a handoff only where one may be', (text, rules, member) => {
  const parsed = parseOrbTurn(text, rules)
  expect(parsed.ok && [parsed.turn.choices, parsed.turn.handoff?.member]).toEqual([choices, member])
})

test.each([
  [reply().slice(0, -1), 'The Orb reply had no turn JSON.'],
  [`[${reply()}]`, 'The Orb reply was not an object.'],
  [reply({ choices: choices.slice(1) }), 'The Orb needs two to four clear choices.'],
  [
    reply({ choices: [...choices, { label: 'WAIT', message: 'Rest' }] }),
    'The Orb choices must be complete and different.',
  ],
])('reply %# is refused', (text, error) => {
  expect(parseOrbTurn(text)).toEqual({ ok: false, error })
})

test('the answer to an older attempt changes nothing', () => {
  const thinking = { kind: 'thinking', attempt: 2, message: 'Go' } as const
  expect(orbThinkingReducer(thinking, { type: 'fail', attempt: 1, detail: 'Late' })).toBe(thinking)
})

test('the prompt puts the newest notes first, and speaks of Element only when it is known', () => {
  const facts = { projectName: 'Farm', projectPath: '/farm', members: [], jobs: [], message: '' }
  const prompt = buildOrbThinkingPrompt({ ...facts, beats: ['other', 'MAP.md: a', 'now.md: b'] })
  expect(prompt).toContain('now.md: b\n\nMAP.md: a\n\nother')
  expect(prompt).not.toContain('Element')
})

test('a job follows its task only when exactly one has its id', () => {
  const job = { ...newOrbJob('/farm', handoff), taskId: 'T-1' }
  const task = { display_id: 'T-1', status: 'Canceled' }
  const statusIn = (...tasks: object[]) =>
    orbTaskStatusFromProjection(job, '/farm', { schema: 'nuvro.task_projection.v1', tasks })
  expect(statusIn(task)).toEqual({ state: 'failed', evidence: ['Task status: canceled'] })
  expect(statusIn(task, task)).toBeNull()
})

test('a job that was held tells why', () => {
  const run = { ok: true, status: 'budget_hold', reason: 'budget_exceeded', reflection: { summary: 'Soon.' } }
  expect(orbRunEvidence(run).evidence).toContain(
    'Summary: Nothing changed this run, because its daily spend limit allows no run now.',
  )
})

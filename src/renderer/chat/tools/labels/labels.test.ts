import { expect, test } from 'vitest'
import type { ToolCall } from '../../../../types'
import { answersIn, askQuestionAnswer, askQuestionChoices } from './askQuestion'
import { humanizeTool } from './humanizeTool'
import { planBrief, planReply } from './plan'
import { nuvroCliActivity } from './toolActivity'
import { toolActivitySummary } from './toolActivitySummary'

const path = '/work/garden/'.padEnd(41, 'x')

test.each<[tool: string, input: Record<string, unknown>, label: string]>([
  ['Read', { file_path: 'a.ts', description: 'Look at a' }, 'Reading a.ts'],
  ['Read', { description: ' Look\n at a ' }, 'Look at a'],
  ['Read', {}, 'Using Read'],
  ['Edit', { file_path: path }, `Editing …${path.slice(-39)}`],
  ['Edit', { file_path: path.slice(1) }, `Editing ${path.slice(1)}`],
  ['Bash', { command: 'ls\n  -l' }, 'Running ls -l'],
  ['Bash', { command: 'x'.repeat(61) }, `Running ${'x'.repeat(59)}…`],
  ['Bash', { command: 'ls', description: 'List the files' }, 'List the files'],
  ['Bash', {}, 'Using Bash'],
  ['local_shell', {}, 'Using local shell'],
  ['Grep', { pattern: 'valve' }, 'Searching "valve"'],
  ['Task', {}, 'Delegating: a task'],
  ['execute', {}, 'Running a command'],
  ['constructor', {}, 'Using constructor'],
  [
    'AskUserQuestion',
    { questions: [{ question: 'One?' }, { question: 'Two?' }, null] },
    'Asking: One? (+1 more)',
  ],
  ['AskUserQuestion', { questions: [{ question: ' ' }] }, 'Asking a question'],
  ['NuvroCLI', { type: 'task_show', task: 'G-1' }, 'Checking Nuvro task G-1'],
  ['NuvroCLI', { type: 'task_list' }, 'Checking Nuvro tasks'],
  ['NuvroCLI', { type: 'map_read' }, 'Using Nuvro map read'],
  ['mcp__nuvro-cloud__cloud_list_files', { path: '.' }, 'Listing cloud files'],
  ['mcp__github__create_issue', {}, 'Using github: create issue'],
])('%s %j reads "%s"', (tool, input, label) => {
  expect(humanizeTool({ tool, input })).toBe(label)
})

test.each<[tool: string, input: unknown, subject: string | undefined]>([
  ['Bash', { command: 'nuvro task list' }, 'task list'],
  ['exec_command', { cmd: ['bash', '-lc', 'nuvro status'] }, 'status'],
  ['Bash', { command: 'echo "nuvro task list"' }, undefined],
  ['Bash', { command: 'nuvro status | head' }, undefined],
  ['Bash', { command: 'claude -p hello --model sonnet' }, undefined],
  ['Write', { command: 'nuvro task list' }, undefined],
])('%s %j runs %s of the product', (tool, input, subject) => {
  expect(nuvroCliActivity(tool, input)).toEqual(subject && { kind: 'nuvro', subject })
})

test('commands made to take long are read like any other', () => {
  const fill = (text: string) => text.repeat(31_000 / text.length)
  // So many that anything slower than linear would outlast the test run.
  for (const trap of Array(30).fill([' ', '\t', ' \t', '\t<', '\\"', "'a", 'a ', '" ']).flat()) {
    expect(nuvroCliActivity('Bash', { command: `nuvro "${fill(trap)}` })).toBeUndefined()
    nuvroCliActivity('Bash', { command: `nuvro${fill(trap)}x` })
  }
})

const calls = (...labels: string[]): ToolCall[] => labels.map(label => ({ label, done: true }))
const reads = calls('Reading a.ts', 'Reading b.ts', 'Searching "valve"')

test.each<[ToolCall[], string | undefined]>([
  [[], undefined],
  [reads, 'Read 2 files, ran 1 search'],
  [reads.with(0, { ...reads[0]!, failed: true }), 'Failed · read 2 files, ran 1 search'],
  [reads.with(1, { ...reads[1]!, done: false }), 'In progress · 2 file reads, 1 search'],
  [
    calls('Ran /usr/bin/git log', 'Editing a.ts', 'Pondering'),
    'Made 1 edit, ran 1 command, did 1 other thing',
  ],
  [calls('Pondering'), undefined],
  [
    calls(
      "Ran bash -lc 'nuvro memory search val…",
      'Running nuvro task list',
      'Ran nuvro task list',
      'Reading a',
    ),
    'Searched Nuvro memory, Nuvro task list, read 1 file',
  ],
])('%j sum up to "%s"', (group, summary) => {
  expect(toolActivitySummary(group)).toBe(summary)
})

test('a question is answered when each of its parts is', () => {
  const choices = askQuestionChoices({
    questions: [
      {
        question: 'Which bed?',
        options: ['South', { label: 'North', description: 'Shade' }, { description: 'x' }, 7],
      },
      { header: 'No question' },
      { question: 'Which days?', multiSelect: true, options: [...'1234567'] },
    ],
  })
  expect(choices).toMatchObject([
    {
      question: 'Which bed?',
      multiSelect: false,
      options: [{ label: 'South', description: '' }, { label: 'North' }],
    },
    { question: 'Which days?', multiSelect: true, options: [...'123456'].map(label => ({ label })) },
  ])
  expect(askQuestionAnswer(choices, [['South'], ['8']])).toBeUndefined()
  const reply = askQuestionAnswer(choices, [['South'], ['3', '1', '8']], [' The  west one ', 'Sunday'])
  expect(reply).toEqual({
    message: 'Which bed?\nMy answer: The west one\n\nWhich days?\nMy answer: 3, 1, Sunday',
    label: 'The west one · 3, 1, Sunday',
  })
  expect(answersIn(reply!.message)).toBe(reply!.label)
})

test('a plan is shown in short and answered', () => {
  expect(planBrief({ plan: '\r\nDig\r\r\n\n\nPlant ' })).toBe('Dig\n\nPlant')
  expect(planBrief({ plan: 'x'.repeat(5000) })).toBe(`${'x'.repeat(3999)}…`)
  expect(planReply('  ')).toEqual({
    message: 'Approved. Go ahead with this plan.',
    label: 'Approved the plan',
  })
  expect(planReply('x'.repeat(700)).label).toHaveLength(500)
})

import { expect, test } from 'vitest'
import { cliActivity, savedCliActivity } from './cliActivity'

const nuvro = (subject: string) => ({ kind: 'nuvro', subject })

test.each([
  ['nuvro task list', nuvro('task list')],
  [['nuvro', 'task', 'list'], nuvro('task list')],
  ['/opt/tools/nuvro feed --json', nuvro('feed')],
  ['nuvro status --help', nuvro('status help')],
  ["bash -lc 'nuvro memory search launch'", { kind: 'memory-search' }],
  ['nuvro memory read notes/today.md', { kind: 'memory-read', subject: 'notes/today.md' }],
  ['nuvro memory search -q x', nuvro('memory search')],
  [
    'claude -p "review \\"this\\"" --model sonnet < /dev/null',
    { kind: 'engine', engine: 'Claude', model: 'sonnet' },
  ],
])('%j is recognised', (command, activity) => {
  expect(cliActivity(command)).toEqual(activity)
})

test.each([
  ['nuvro --version'],
  ['claude -p "review this"'],
  ['claude -p x --model sonnet --version'],
  ['claude -p x --model a/b'],
  ['nuvro task list | head'],
  ['nuvro task list; ls'],
  ['nuvro task list\nls'],
  ['nuvro $AREA'],
  ['nuvro a"b"'],
  ["grep 'nuvro memory search' notes.md"],
  ["sh -c 'nuvro task list' extra"],
  [['nuvro', 'task', 7]],
  [`nuvro task ${'x'.repeat(32_000)}`],
  [undefined],
])('%j is not', command => {
  expect(cliActivity(command)).toBeUndefined()
})

test.each([
  ['Running nuvro task list', nuvro('task list')],
  ["Ran bash -lc 'nuvro memory search launch pl…", { kind: 'memory-search' }],
  ['Ran /usr/local/bin/nuvro memory read notes/to…', { kind: 'memory-read' }],
  ['Ran nuvro memory search  -q lau…', undefined],
  ['Running nuvro task li…', undefined],
  ['Reading nuvro task list', undefined],
])('the saved label "%s"', (label, activity) => {
  expect(savedCliActivity(label)).toEqual(activity)
})

import { expect, test } from 'vitest'
import { createWindowBackgroundForTheme } from './windowBackground'
import { windowTargetArgs } from './windowTarget'

test.each([
  ['a chat', { projectId: 'p1', threadId: 't1', fresh: true }, { projectId: 'p1', threadId: 't1' }],
  ['a new chat in a project', { projectId: 'p1', fresh: true }, { projectId: 'p1', fresh: true }],
  ['ids that are none', { projectId: 7, threadId: 'x'.repeat(201), fresh: 'yes' }, null],
])('the page learns what its window opens on: %s', (_, options, target) => {
  const [argument] = windowTargetArgs(options)
  const encoded = argument?.replace('--nuvro-window-target=', '')
  expect(encoded ? JSON.parse(decodeURIComponent(encoded)) : null).toEqual(target)
})

test('a window follows the system unless a theme was chosen', () => {
  let dark = true
  const background = createWindowBackgroundForTheme(() => dark)
  expect([background('light'), background('dark'), background('system'), background('blue')]).toEqual([
    '#fffcf7',
    '#0b0b0d',
    '#0b0b0d',
    '#0b0b0d',
  ])
  dark = false
  expect(background()).toBe('#fffcf7')
})

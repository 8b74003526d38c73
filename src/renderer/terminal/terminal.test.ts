import { expect, test } from 'vitest'
import { splitInput } from './splitInput'
import { actionOfKey, changeTabs, type TerminalTabs } from './terminalTabs'

const strip = (numbers: number[], selected: number | null): TerminalTabs => ({
  tabs: numbers.map(number => ({ number, projectPath: null })),
  selected,
  next: 9,
})

test.each([
  ['the selected one in the middle', strip([1, 2, 3], 2), 2, strip([1, 3], 3)],
  ['the selected last one', strip([1, 2, 3], 3), 3, strip([1, 2], 2)],
  ['the only one', strip([1], 1), 1, strip([], null)],
  ['another than the selected', strip([1, 2, 3], 1), 2, strip([1, 3], 1)],
  ['one that is gone', strip([1], 1), 2, strip([1], 1)],
])('closing a tab: %s', (_, before, number, after) => {
  expect(changeTabs(before, { type: 'close', number })).toEqual(after)
})

test.each([
  ['meta t', strip([1], 1), { type: 'new', projectPath: '/garden' }],
  ['ctrl shift W', strip([1, 2], 2), { type: 'close', number: 2 }],
  ['ctrl Tab', strip([1, 4], 4), { type: 'select', number: 1 }],
  ['ctrl shift Tab', strip([1, 2, 4], 1), { type: 'select', number: 4 }],
  ['ctrl w', strip([1], 1), undefined],
  ['meta shift T', strip([1], 1), undefined],
  ['meta alt t', strip([1], 1), undefined],
  ['meta w', strip([], null), undefined],
  ['ctrl Tab', strip([1], 1), undefined],
])('the keys %s', (keys, state, action) => {
  const held = (name: string) => keys.includes(`${name} `)
  const modifiers = {
    altKey: held('alt'),
    ctrlKey: held('ctrl'),
    metaKey: held('meta'),
    shiftKey: held('shift'),
  }
  expect(actionOfKey({ key: keys.split(' ').at(-1)!, ...modifiers }, state, '/garden')).toEqual(action)
})

test('a long paste goes in pieces, and no character is cut in two', () => {
  const paste = `a${'🌱'.repeat(70_000)}`
  const pieces = [...splitInput(paste)]
  expect(pieces.map(({ length }) => length)).toEqual([131_071, 8930])
  expect(pieces.join('')).toBe(paste)
})

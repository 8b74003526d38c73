import { expect, test } from 'vitest'
import { chromeShortcut, type KeyPress } from './chromeShortcuts'

/** What a press such as "shift ArrowLeft" or "held w" does in a window with these tabs, in words. */
function press(keys: string, tabs = ['a', 'b', 'c']) {
  const [key = '', ...held] = keys.split(' ').reverse()
  const done: string[] = []
  const does = (what: string) => () => void done.push(what)
  const event: KeyPress = {
    key,
    ctrlKey: !held.includes('plain'),
    metaKey: false,
    altKey: held.includes('alt'),
    shiftKey: held.includes('shift'),
    repeat: held.includes('held'),
  }
  const act = chromeShortcut(event, {
    newChat: does('new chat'),
    closeActiveTab: does('close'),
    goBack: does('back'),
    toggleSidebar: does('sidebar'),
    tabs,
    activeTab: 'a',
    activateTab: tab => done.push(tab),
  })
  act?.()
  return act ? done.join() : 'left to others'
}

test.each([
  ['t', 'new chat'],
  ['T', 'new chat'],
  ['w', 'close'],
  ['[', 'back'],
  ['held [', 'back'],
  ['2', 'b'],
  ['9', 'c'],
  ['shift ArrowLeft', 'c'],
  ['shift ArrowRight', 'b'],
  // Claimed, so that the browser doesn't close the window either.
  ['held w', ''],
  ['4', 'left to others'],
  [']', 'left to others'],
  ['n', 'left to others'],
  ['shift w', 'left to others'],
  ['alt w', 'left to others'],
  ['plain w', 'left to others'],
])('%s: %s', (keys, outcome) => {
  expect(press(keys)).toBe(outcome)
})

test('without chats there is nothing to step through', () => {
  for (const keys of ['1', '9', 'shift ArrowLeft']) expect(press(keys, [])).toBe('left to others')
})

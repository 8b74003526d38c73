import { expect, test } from 'vitest'
import { parseAppPaneCommand } from './parseAppPaneCommand'

test.each([
  ['/app', false, { action: 'open' }],
  ['/APP open Zero Dizevudi', false, { action: 'open', app: 'Zero Dizevudi' }],
  ['open the crm beside this chat.', false, { action: 'open', app: 'crm' }],
  ['Open in the side pane', false, { action: 'open' }],
  ['show my apps', false, { action: 'open' }],
  ['open Clock', true, undefined],
  ['/apple', true, undefined],
  ['/app read', false, { action: 'read' }],
  ['read', true, undefined],
  ['click Save.', false, undefined],
  ['press “Save”.', true, { action: 'click', ref: 'Save' }],
  ['fill Name with Ada.', true, { action: 'fill', ref: 'Name', text: 'Ada.' }],
  [
    '/app fill "Meet with" with "tea with milk"',
    false,
    { action: 'fill', ref: 'Meet with', text: 'tea with milk' },
  ],
  ['Scroll this app UP', true, { action: 'scroll', direction: 'up' }],
])('"%s" (plain phrases: %s)', (typed, allowsPlain, command) => {
  expect(parseAppPaneCommand(typed, allowsPlain)).toEqual(command)
})

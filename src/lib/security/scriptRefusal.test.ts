import { expect, test } from 'vitest'
import { LISTED_AS } from './privacyPanes'
import { scriptRefusal } from './scriptRefusal'

test.each([
  ['0:30: execution error: No Finder item selected. (-2700)\n', 'No Finder item selected.'],
  [
    '/tmp/a.js: execution error: Error on line 3: Error: No active Safari window. (-2700)',
    'No active Safari window.',
  ],
  [
    '36:55: execution error: „System Events“ hat einen Fehler erhalten: „osascript“ darf keine Tastatureingaben senden. (1002)',
    `„System Events“ hat einen Fehler erhalten: „osascript“ darf keine Tastatureingaben senden. ${LISTED_AS}`,
  ],
  ['osascript: no such component', 'osascript: no such component'],
])('%j is told as %j', (complaint, sentence) => {
  expect(scriptRefusal(complaint)).toBe(sentence)
})

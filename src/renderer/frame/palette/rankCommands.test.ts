import { expect, test } from 'vitest'
import { rankCommandItems, scoreCommandMatch } from './rankCommands'

test.each([
  ['settings', 'Settings ', 500],
  ['Settings', 'set', 445],
  ['Open settings', 'set', 345],
  ['Reset', 'set', 248],
  ['Reset settings', 'set', 344],
  ['Settings', 'stg', 146],
  ['Sidebar of the project', 'sj', 0],
  ['Open settings', 'o s', 0],
  ['Ku\u0308che', 'küche', 500],
  ['Ku\u0308che', 'ku\u0308che', 500],
])('"%s" for "%s" scores %i', (text, query, score) => expect(scoreCommandMatch(text, query)).toBe(score))

test('groups stay together, led by the one with the best hit', () => {
  const items = [
    { group: 'Actions', label: 'Open settings' },
    { group: 'Chats', label: 'Reset' },
    { group: 'Chats', label: 'Barn' },
    { group: 'Chats', label: 'Set' },
  ]
  expect(rankCommandItems(items, 'set').map(({ label }) => label)).toEqual(['Set', 'Reset', 'Open settings'])
})

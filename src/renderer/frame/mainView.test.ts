import { expect, test } from 'vitest'
import { desktopSurfaceVisibility, normalizeMainView } from './mainView'

const withoutTeamChat = { ...desktopSurfaceVisibility, teamChat: false }

test.each([
  ['chat', 'chat'],
  ['feed', 'feed'],
  ['teamHub', 'teamChat'],
  ['orb', 'teamChat'],
  ['projectHome', 'teamChat'],
  ['integrations', 'chat'],
  ['something of another version', 'chat'],
])('%s is shown as %s', (view, shown) => {
  expect(normalizeMainView(view)).toBe(shown)
})

test('without a team chat everything switched off is shown as chat', () => {
  expect(normalizeMainView('tasks', withoutTeamChat)).toBe('chat')
  expect(normalizeMainView('teamChat', withoutTeamChat)).toBe('chat')
})

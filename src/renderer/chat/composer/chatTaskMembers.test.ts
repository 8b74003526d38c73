import { expect, test } from 'vitest'
import { activeChatTaskMembers } from './chatTaskMembers'

test('a task goes only to a teammate who is still there and may do the work', () => {
  const team = [
    { slug: 'zoe' },
    { slug: 'home-player', canExecute: true },
    { slug: 'reader', canExecute: false },
    { slug: 'shelved', status: 'Archived' },
    { slug: 'gone', status: 'active', lifecycle: 'retired' },
    { slug: 'ada', canExecute: true, status: 'unarchived' },
  ]
  expect(activeChatTaskMembers(team).map(({ slug }) => slug)).toEqual(['zoe', 'ada'])
})

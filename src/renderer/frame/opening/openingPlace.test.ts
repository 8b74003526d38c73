import { expect, test } from 'vitest'
import type { Project } from '../../../types'
import { nowhere } from '../navigation/navigation'
import { type Opening, openingPlace } from './openingPlace'

const projects: Project[] = ['site', 'book'].map(id => ({ id, name: id, kind: 'local', addedAt: 1 }))

test.each<[string, Partial<Opening>, string]>([
  ['on the project in which the person worked last', {}, 'book:'],
  ['on the first project when that one is gone', { lastProjectId: 'gone' }, 'site:'],
  ['on nothing without a project', { projects: [] }, ':'],
  ['on its chat', { target: { projectId: 'site', threadId: 't1' } }, 'site:t1'],
  ['on a chat of the last project', { target: { threadId: 't1' } }, 'book:t1'],
  ['on no chat of a project that is gone', { target: { projectId: 'gone', threadId: 't1' } }, 'book:'],
  ['where it was, after a reload', { before: { ...nowhere, projectId: 'site', threadId: 't2' } }, 'site:t2'],
  ['anew where it was in a project that is gone', { before: { ...nowhere, projectId: 'gone' } }, 'book:'],
])('a window begins %s', (_, opening, expected) => {
  const place = openingPlace({ projects, target: null, lastProjectId: 'book', startView: 'chat', ...opening })
  expect(`${place.projectId}:${place.threadId}`).toBe(expected)
})

import { expect, test } from 'vitest'
import type { ThreadSummary } from '../../../types'
import { type Branch, closedBranch, sidebarRows } from './sidebarRows'

const chats = ['a', 'old', 'b', 'c', 'd'].map(
  (id): ThreadSummary => ({
    id,
    projectId: 'p',
    title: id,
    createdAt: 1,
    updatedAt: 1,
    archivedAt: id === 'old' ? 1 : null,
  }),
)

test.each<[string, Partial<Branch>, string, string, string[]?]>([
  ['folded', { isExpanded: false }, 'a', 'project'],
  ['without archived chats', {}, '', 'project a b more'],
  ['with them', { showsArchived: true }, '', 'project a old more'],
  ['with the open chat beyond the limit', { chatLimit: 3 }, 'd', 'project a b c d'],
  [
    'with a team and folded features',
    {
      features: [{ slug: 'cart', title: 'Cart', status: '' }],
      openSections: ['Team', 'Chats'],
    },
    '',
    'project section member section section a b more',
    ['ada'],
  ],
])('a project %s', (_, branch, activeThreadId, expected, team = []) => {
  const rows = sidebarRows({
    projects: [{ id: 'p', name: 'p', kind: 'local', addedAt: 1 }],
    branches: { p: { ...closedBranch, isExpanded: true, chatLimit: 2, ...branch } },
    threadsByProject: { p: chats },
    teamByProject: { p: team.map(slug => ({ slug, name: slug, role: '' })) },
    rosterFailedByProject: {},
    activeThreadId,
    expectsTeam: false,
  })
  expect(rows.map(row => (row.kind === 'chat' ? row.chat.id : row.kind)).join(' ')).toBe(expected)
})

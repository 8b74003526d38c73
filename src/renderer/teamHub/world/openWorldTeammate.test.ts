import { expect, test, vi } from 'vitest'
import { openWorldTeammate, type WorldChecks } from './openWorldTeammate'

const ada = { slug: 'ada', name: 'Ada', role: 'Engineer', source: 'local' as const }

test.each<[string, Partial<WorldChecks>, number]>([
  ['both rosters know them', {}, 1],
  ['the world has them twice', { readWorldRoster: async () => ({ ok: true, members: [ada, ada] }) }, 0],
  ['their role has changed', { currentTeam: () => [{ ...ada, role: 'Cook' }] }, 0],
  ['they live at the backend', { currentTeam: () => [{ ...ada, source: 'backend' }] }, 0],
  ['the person left during the read', { isCurrent: vi.fn().mockReturnValueOnce(true) }, 0],
])('a teammate picked in the world, when %s', async (_, checks, opened) => {
  const openMember = vi.fn(async () => 'desk')
  const usual = {
    isCurrent: () => true,
    readWorldRoster: async () => ({ ok: true, members: [ada] }),
    currentTeam: () => [ada],
    openMember,
  }
  const { ok } = await openWorldTeammate(ada, { ...usual, ...checks })
  expect([ok, openMember.mock.calls.length]).toEqual([opened === 1, opened])
})

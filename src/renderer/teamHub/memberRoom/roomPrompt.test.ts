import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import { buildTurnPrompt } from '../../chat/prompts/turnPrompt'
import { roomPrompt } from './roomPrompt'

test.each([
  ['desk_p_team_ana', true],
  ['task_p_a1', false],
])('in %s the engine is told once who it is; of the room: %s', async (threadId, isRoom) => {
  const ana = { slug: 'ana', name: 'Ana', role: 'grower', mission: 'Grow beans.', missionKnown: true }
  const needs = {
    bridge: { listProjectTeam: vi.fn().mockResolvedValue([ana]) },
    projects: { find: vi.fn().mockReturnValue({ name: 'Garden', path: '/p' }) },
  }
  const context = { teamMember: 'ana', linkedTasks: [{ taskId: 'a1', title: 'Sow' }] }
  const turn = { projectId: 'p', threadId, context, userText: 'Well?', request: 'Well?', history: [] }
  const engine = { backend: 'cursor' } as const
  const facts = { ...turn, ...(await roomPrompt(needs, turn, engine)), ...engine }
  const bridge = { ...fakeBridge().tarquen, readNuvroDoc: async () => ({ content: null }) }
  const { text: prompt } = await buildTurnPrompt(bridge, facts)
  expect(prompt.split('Mission: Grow beans.')).toHaveLength(2)
  expect(prompt).toContain('This engine cannot start background work')
  expect(prompt).not.toMatch(/team_handoff|codex exec/)
  expect(/## Alive Member Room.*## Linked Task Ledger.*Well\?$/s.test(prompt)).toBe(isRoom)
})

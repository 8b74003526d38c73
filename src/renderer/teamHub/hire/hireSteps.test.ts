import { expect, test, vi } from 'vitest'
import { createHireSteps } from './hireSteps'

test('a description becomes a contract, and every failure on the way keeps what was typed', async () => {
  const draft = { name: 'Ada', role: 'r', mission: 'm', scope: 's', proof: 'p', skills: 'none' }
  const host = {
    onDraftTeammate: vi
      .fn()
      .mockRejectedValueOnce(new Error('TypeError: x'))
      .mockResolvedValue({ ok: true, draft }),
    onCreateTeammate: vi
      .fn()
      .mockResolvedValueOnce({ ok: false, error: 'member ada already exists' })
      .mockResolvedValue({ ok: true }),
    onTeammateCreated: vi.fn(),
  }
  const { state, draftTeammate, createTeammate, edit, back } = createHireSteps(host)
  await draftTeammate()
  state.setState({ description: 'Water the beds' })
  await draftTeammate()
  expect(state.getState()).toMatchObject({
    kind: 'describe',
    error: 'Could not draft a teammate. Try again.',
  })
  await draftTeammate()
  expect(state.getState()).toMatchObject({
    kind: 'review',
    form: { stopRule: '', skills: [] },
    catalog: { apps: [] },
  })

  await createTeammate()
  edit({ stopRule: 'It costs money' })
  await createTeammate()
  expect([state.getState().error, host.onTeammateCreated.mock.calls]).toEqual([
    'Member ada already exists',
    [],
  ])
  back()
  expect(state.getState()).toMatchObject({ error: '', form: { name: 'Ada' } })
  await createTeammate()
  expect(host.onTeammateCreated).toHaveBeenCalledOnce()
})

import { expect, test } from 'vitest'
import { normalizeTeamCommanderSupervisorPayload } from './commanderSupervisor'

test('a record keeps its last six of everything, and the active child among them', () => {
  const record = normalizeTeamCommanderSupervisorPayload({
    projectId: ' my\n garden ',
    updatedAt: '12',
    activeChild: { taskRef: 'a' },
    children: [...'abcdefg'].map(taskRef => ({ taskRef })).concat({ taskRef: ' ' }),
    blockers: [...'1234567', ' '],
  })
  expect(record).toMatchObject({ projectId: 'my garden', updatedAt: 12, blockers: [...'234567'] })
  expect(record?.children.map(({ taskRef }) => taskRef)).toEqual([...'cdefga'])
})

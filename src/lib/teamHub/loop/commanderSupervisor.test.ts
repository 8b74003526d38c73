import { expect, test } from 'vitest'
import { CHILD_AT_WORK, normalizeTeamCommanderSupervisorPayload } from './commanderSupervisor'

test('a record keeps its last six of everything, with the active child and those at work', () => {
  const record = normalizeTeamCommanderSupervisorPayload({
    projectId: ' my\n garden ',
    updatedAt: '12',
    activeChild: { taskRef: 'a' },
    children: [{ taskRef: 'w', action: CHILD_AT_WORK }, ...[...'abcdefg '].map(taskRef => ({ taskRef }))],
    blockers: [...'1234567', ' '],
  })
  expect(record).toMatchObject({ projectId: 'my garden', updatedAt: 12, blockers: [...'234567'] })
  expect(record?.children.map(({ taskRef }) => taskRef)).toEqual([...'wcdefga'])
})

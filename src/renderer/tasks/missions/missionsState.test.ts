import { expect, test } from 'vitest'
import { formatMissionTime, missionsViewReducer as reduce } from './missionsState'

const entry = (id: string, times = {}) => ({
  projectId: 'g',
  projectName: 'Garden',
  mission: { schema: 'nuvro.mission.v1', id, objective: id, status: 'ready', ...times },
})
const [timeless, older, newer] = [
  entry('timeless'),
  entry('older', { updated_at: '2026-03-02T10:00:00Z' }),
  entry('newer', { created_at: '2026-03-05T08:00:00Z' }),
]

test('the newest is selected, unless the person’s choice is still there', () => {
  const loaded = reduce({ kind: 'loading' }, { type: 'loadSucceeded', missions: [timeless, older, newer] })
  expect(loaded).toMatchObject({ missions: [newer, older, timeless], selectedId: 'newer' })
  const chosen = reduce(loaded, { type: 'selectMission', id: 'older' })
  expect(reduce(chosen, { type: 'loadSucceeded', missions: [older, newer] })).toMatchObject({
    selectedId: 'older',
  })
  expect(reduce(chosen, { type: 'loadSucceeded', missions: [timeless, newer] })).toMatchObject({
    selectedId: 'newer',
  })
})

test('what is no time is not shown as one', () => {
  expect(['', null, 'after the frost'].map(formatMissionTime)).toEqual(['—', '—', 'after the frost'])
})

import { expect, test } from 'vitest'
import { compactTaskUxTelemetry } from './taskUxTelemetry'

test('only short plain values get through', () => {
  const payload = {
    action: 'x'.repeat(300),
    task_id: null,
    position: 3,
    done: false,
    '2nd': 1,
    'open-task': 1,
    task: { title: 'secret' },
    tags: ['a'],
    share: Number.POSITIVE_INFINITY,
  }
  expect(compactTaskUxTelemetry(payload)).toEqual({
    action: 'x'.repeat(240),
    task_id: null,
    position: 3,
    done: false,
  })
  expect(compactTaskUxTelemetry(['action'])).toEqual({})
})

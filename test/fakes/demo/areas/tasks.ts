import { join } from 'node:path'
import { emptyTaskProjection } from '../../../../src/lib/tasks/projection/taskProjection'
import type { DemoArea } from '../area'

const HOUR = 3_600_000

const TASKS = [
  { title: 'Order seed potatoes before the end of the month', status: 'open' },
  { title: 'Find out why the bean bed is watered twice', status: 'claimed', claimed_by: 'ada' },
  {
    title: 'Bring the seed list up to date',
    status: 'review',
    claimed_by: 'basil',
    review: { proof: 'Verified against the packets in the shed: passed', approval_status: 'pending' },
  },
  {
    title: 'Compare three ways to keep slugs off kale',
    status: 'done',
    claimed_by: 'scout',
    review: { proof: 'Reviewed by the gardener', approval_status: 'accepted', reward: 1 },
  },
]

export const demo: DemoArea = {
  lay({ home, now, write }) {
    const tasks = TASKS.map((task, index) => ({
      ...task,
      id: `garden-task-${index + 1}`,
      display_id: `GAR-${TASKS.length - index}`,
      created_at: now - (index + 1) * 9 * HOUR,
      updated_at: now - (index + 1) * HOUR,
      current_version: 1,
      messages: [],
      events: [],
    }))
    const empty = emptyTaskProjection(join(home, 'garden'), now)
    write('garden/.nuvro/state/tasks.projection.json', { ...empty, surface: null, tasks })
  },
}

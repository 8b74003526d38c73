import { join } from 'node:path'
import { emptyTaskProjection } from '../../../../src/lib/tasks/projection/taskProjection'
import type { DemoArea } from '../area'

const HOUR = 3_600_000

const note = (actor: string, content: string) => ({ actor, content })

/** Their numbers count down to 1, and other areas name them. */
const TASKS = [
  { title: 'A bench by the pond, with a place for the watering can', status: 'open', tag: 'idea' },
  { title: 'Is it too late to plant garlic?', status: 'open' },
  {
    title: 'Plan next year’s rotation for the four beds',
    status: 'open',
    owner: 'basil',
    objective: 'No family of plants grows in the same bed two years running.',
    metadata: { stage: 'plan', verify: 'test -s plans/rotation.md' },
    notes: [
      note('human', 'Keep the potatoes away from the tomatoes this time.'),
      note('basil', 'I have the last three years from the journal. A draft needs about an hour.'),
    ],
  },
  {
    title: 'Mend the rain barrel’s overflow',
    status: 'blocked',
    claimed_by: 'ada',
    notes: [note('ada', 'The crack runs below the tap. Patch it, or buy a new barrel for 45 dollars.')],
  },
  {
    title: 'Add up what the garden cost this season',
    status: 'review',
    claimed_by: 'scout',
    metadata: { verify: 'test -s accounts/season.csv' },
    review: {
      proof:
        'Summed 31 receipts into ./accounts/season.csv: 412 dollars.\nChecked twice against the bank statement.',
      next_task: 'Set a budget for spring',
      approval_status: 'pending',
      agent_certified: true,
    },
    notes: [note('scout', 'Seeds and compost are two thirds of it.')],
  },
  { title: 'Order seed potatoes before the end of the month', status: 'open' },
  {
    title: 'Find out why the bean bed is watered twice',
    status: 'claimed',
    claimed_by: 'ada',
    owner: 'ada',
    notes: [note('ada', 'The timer has two programs. I am looking at which one to keep.')],
  },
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
    const tasks = TASKS.map(({ notes = [], ...task }, index) => ({
      ...task,
      id: `garden-task-${TASKS.length - index}`,
      display_id: `GAR-${TASKS.length - index}`,
      created_at: now - (index + 1) * 9 * HOUR,
      updated_at: now - (index + 1) * HOUR,
      current_version: 1,
      messages: notes.map(said => ({ ...said, version: 1, created_at: now - (index + 1) * HOUR })),
      events: [],
    }))
    const empty = emptyTaskProjection(join(home, 'garden'), now)
    write('garden/.nuvro/state/tasks.projection.json', { ...empty, surface: null, tasks })
  },
}

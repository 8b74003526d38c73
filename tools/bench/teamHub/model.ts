import type { TaskProjectionTask } from '../../../src/types'
import { aMember, aMission, aTask, type Hub, hubNow, hubOf } from '../../../test/support/teamHub'
import type { Measure } from '../measurement'

const rounds = 25
const statuses = ['open', 'claimed', 'review', 'blocked', 'done', 'done']

/** Measures building the hub's model, which its views do again whenever a task changes. */
export const measure: Measure = async () => {
  const team = Array.from({ length: 100 }, (_, number) => aMember(`member-${number}`, { role: 'Gardener' }))
  const missions = team.map(({ slug }) =>
    aMission({ id: slug, owner: slug, objective: `Keep the bed of ${slug}` }),
  )
  const tasks = Array.from({ length: 5000 }, (_, number) => taskOf(number, team[number % team.length]!.slug))
  // The texts are parsed, as if they came from the file. None consists of pieces that this program has joined.
  const hub: Hub = JSON.parse(JSON.stringify({ team, missions, tasks }))
  const runs = Array.from({ length: rounds }, () => {
    const start = performance.now()
    if (hubOf(hub).rooms.length !== team.length) throw new Error('The team is not whole.')
    return performance.now() - start
  })
  return [{ name: 'The hub model of 100 members and 5,000 tasks', unit: 'ms', runs, aim: 50 }]
}

function taskOf(number: number, owner: string): TaskProjectionTask {
  const id = `task-${number}`
  const status = statuses[number % statuses.length]!
  const proof = 'The test passed and the page was checked in both themes.'
  const history = ['created', 'claimed', 'message', ...(status === 'done' ? ['reviewed'] : [])]
  return aTask({
    id,
    display_id: `TRQ-${number}`,
    title: `Mend the fence of bed ${number} before the frost comes`,
    objective: `Get row ${number % 250} ready for winter`,
    status,
    owner,
    claimed_by: status === 'open' ? null : owner,
    metadata: { verify: 'npm test' },
    review: { done: { proof, reward: 4 }, review: { proof, approval_status: 'pending' } }[status],
    latest_event_type: history.at(-1),
    events: history.map((event_type, version) => ({
      event_id: `${id}-${version}`,
      task_id: id,
      version,
      actor: owner,
      event_type,
      created_at: hubNow - number,
    })),
    messages: [{ version: 3, actor: owner, content: `Looked at it. ${proof}`, created_at: hubNow - number }],
  })
}

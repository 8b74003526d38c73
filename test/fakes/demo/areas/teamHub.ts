import {
  COMMANDER_SUPERVISOR_FILE,
  COMMANDER_SUPERVISOR_SCHEMA,
} from '../../../../src/lib/teamHub/loop/commanderSupervisor'
import { MEMBER_FEED_EVENT_SCHEMA } from '../../../../src/lib/teamHub/memberFeed'
import type { DemoArea } from '../area'

const MINUTE = 60_000

const FEED = [
  {
    member: 'scout',
    kind: 'result',
    minutesAgo: 190,
    content: 'Compared copper tape, wool pellets and beer traps for the kale.',
  },
  { member: 'ada', kind: 'failed', minutesAgo: 130, content: 'The sensor of the bean bed did not answer.' },
  { member: 'basil', kind: 'result', minutesAgo: 75, content: 'Checked 41 seed packets against the list.' },
  {
    member: 'ada',
    kind: 'result',
    minutesAgo: 70,
    content: 'Found two timers that both open the bean valve.',
  },
  { member: 'scout', kind: 'ask', minutesAgo: 12, content: 'May I try wool pellets on one row for a week?' },
]

/** A morning's work: what the members finished, an experiment that waits for a yes, and a loop that has just run. */
export const demo: DemoArea = {
  lay({ now, project, write }) {
    const proof = 'Exact proof: summed 31 receipts into accounts/season.csv'
    write(`garden/${COMMANDER_SUPERVISOR_FILE}`, {
      schema: COMMANDER_SUPERVISOR_SCHEMA,
      projectId: project.id,
      updatedAt: now - 300 * MINUTE,
      latestIntent: 'add up what the garden cost this season',
      activeChild: {
        taskRef: 'GAR-5',
        work: 'Add up what the garden cost this season',
        action: 'proof callback',
        state: 'proof-ready',
        proof,
      },
      proofQueue: [proof],
      nextDecision: 'next',
    })
    write('garden/nuvro/runs/member-wake-scout-2026-01-01T08-00-00-000Z.json', {
      next_command: 'nuvro member review scout exp-wool --accept',
    })
  },

  renew({ now, write }) {
    const ago = (minutes: number) => new Date(now - minutes * MINUTE).toISOString()
    const events = FEED.map(({ minutesAgo, ...event }) => ({
      ...event,
      schema: MEMBER_FEED_EVENT_SCHEMA,
      id: `demo-${minutesAgo}`,
      created_at: ago(minutesAgo),
      ok: event.kind !== 'failed',
    }))
    write('garden/.nuvro/state/tuskel-feed.jsonl', events.map(event => `${JSON.stringify(event)}\n`).join(''))
    for (const [number, executedCount] of [0, 1, 2].entries())
      write(`garden/nuvro/runs/team-hub-loop-cadence-0-demo-${number}.json`, {
        ok: true,
        finishedAt: ago(33 - number * 15),
        intervalMinutes: 15,
        executedCount,
        runnableCount: executedCount,
      })
  },
}

import type { DemoArea } from '../area'

const DECISION = `# Order the drip line for the bean bed?

> id: drip-line
> status: needs-human
> source_task: GAR-3

## Decision Type
Approve or hold.

## Decision Needed
Whether to spend 38 dollars on a drip line, so that the beans are watered once a day.

## Recommendation
Approve: the hose timer can't be set to less than two rounds.

## Why Human Is Needed
It costs money.

## Risk
- The fitting may not match the old tap.
`

/** A mission that can be run, and a decision that waits. */
export const demo: DemoArea = {
  lay({ now, write }) {
    const mission = {
      schema: 'nuvro.mission.v1',
      id: 'frost-watch',
      objective: 'Get every bed through the first frost',
      owner: 'ada',
      status: 'ready',
      cadence: 'manual',
      next_action: 'Count the fleece covers in the shed',
      created_at: new Date(now - 86_400_000).toISOString(),
    }
    write('garden/.nuvro/state/missions.jsonl', `${JSON.stringify(mission)}\n`)
    write('garden/nuvro/features/review-inbox/items/drip-line.md', DECISION)
  },
}

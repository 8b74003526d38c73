import type { Thread } from '../../src/types'

const answer = `Sector **C** dries out first, so it gets water first. The plan for August:

| Sector | Days | Minutes | Litres a vine |
|---|---|---:|---:|
| A, old vines | Monday | 20 | 4 |
| B, slope | Monday, Thursday | 35 | 7 |
| C, young vines | every second day | 45 | 9 |

The controller reads it from \`water/plan.json\`; this checks that no two sectors run at once:

\`\`\`ts
export function overlapping(plan: Run[]): Run[] {
  const runs = plan.toSorted((one, other) => one.start - other.start)
  return runs.filter((run, at) => at > 0 && run.start < runs[at - 1].end)
}
\`\`\`

1. Check the filter of sector C before the first run.
2. Above 35 °C, begin an hour earlier.

> The old schedule stays in \`water/plan-july.json\`.`

/** A chat as it lies on the disk, with an answer that has a bit of everything. */
export const writtenChat: Thread = {
  id: 't_water',
  projectId: 'p1',
  title: 'Water plan for August',
  createdAt: 1,
  updatedAt: 1,
  backend: 'claude',
  messages: [
    { id: 'm1', role: 'user', text: 'Make a water plan for August and check it.', createdAt: 1 },
    { id: 'm2', role: 'assistant', text: answer, createdAt: 1 },
  ],
}

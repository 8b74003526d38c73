import { join } from 'node:path'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  lay({ project, now, write }) {
    const session = {
      id: 'watering',
      cwd: project.path,
      mode: 'pro',
      title: 'A plan for watering',
      turns: 1,
      credits: 2,
    }
    write('.nuvro/sessions/index.json', {
      sessions: [{ ...session, updatedAt: new Date(now).toISOString() }],
    })
    const turn = {
      type: 'turn',
      user: 'When should the beds be watered?',
      assistant: 'At dawn. Say "writes" and I note it down; `/undo` takes that back.',
      credits: 2,
    }
    write('.nuvro/sessions/watering.jsonl', `${JSON.stringify(turn)}\n`)
    write('.nuvro/commands/harvest.md', '# List what is ripe\n\nList what can be harvested this week.\n')
  },
  start: ({ fakes }) => ({ TARQUEN_QV_BIN: join(fakes, 'qv/qv.js') }),
}

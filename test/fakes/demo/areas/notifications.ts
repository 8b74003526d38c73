/** A reply that was finished while the person was away, and a health check that failed meanwhile. */
import { relative } from 'node:path'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  lay({ home, project, now, write }) {
    const row = {
      id: 'demo-seeds',
      kind: 'turn-done',
      source: 'turn-done',
      title: 'Sort the seed list by sowing month finished',
      body: 'Done: broad beans come first now, kale last.',
      ts: now - 5 * 60 * 60_000,
      action: { view: 'thread', projectId: project.id, threadId: 'seeds' },
      priority: 'banner',
    }
    write('.tarquen/notifications.jsonl', `${JSON.stringify({ t: 'row', row })}\n`)
    write(`${relative(home, project.path!)}/nuvro/runs/health-tick-1.json`, {
      ok: false,
      gate: 'frost-alarm',
      finishedAt: new Date(now).toISOString(),
    })
  },
}

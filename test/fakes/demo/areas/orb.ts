import type { DemoArea } from '../area'

/** The loop lane of the home stage has something to tell. */
export const demo: DemoArea = {
  renew({ now, write }) {
    write('garden/nuvro/runs/autoland-tick-demo.json', {
      createdAt: new Date(now - 8 * 60_000).toISOString(),
      alarms: 0,
      landed: ['GAR-5'],
    })
  },
}

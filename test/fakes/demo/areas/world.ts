import { isoFileStamp } from '../../../../src/lib/base/text/timeTexts'
import type { DemoArea } from '../area'

const MINUTE = 60_000

/** For the replay. */
const RUNS = [
  { member: 'scout', minutesAgo: 2900, goal: 'Read up on heavy soil' },
  { member: 'scout', minutesAgo: 205, goal: 'Keep slugs off the kale' },
  { member: 'basil', minutesAgo: 90, goal: 'Bring the seed list up to date' },
  { member: 'ada', minutesAgo: 85, goal: 'Find out why the bean bed is watered twice' },
]

export const demo: DemoArea = {
  lay({ now, write }) {
    for (const { member, minutesAgo, goal } of RUNS) {
      const started = new Date(now - minutesAgo * MINUTE)
      write(`garden/nuvro/runs/member-operate-${member}-${isoFileStamp(started)}.json`, {
        member,
        ok: true,
        useful_change: member !== 'scout',
        active_goal: { title: goal },
        started_at: started,
        finished_at: new Date(started.getTime() + 15 * MINUTE),
      })
    }
    write(
      'garden/nuvro/features/rain-barrel/idea.md',
      '# Rain barrel\n\nWater from the roof before the tap.\n',
    )
    write('garden/nuvro/features/rain-barrel/build.md', '# Build\n\nA float switch tells when it is empty.\n')
  },
}

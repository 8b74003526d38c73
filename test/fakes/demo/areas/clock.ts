import { emptyClock } from '../../../../src/lib/apps/clock/clockState'
import type { ClockState } from '../../../../src/types'
import type { DemoArea } from '../area'
import { OWN_FOLDER } from '../ownFolder'

export const demo: DemoArea = {
  lay({ write, now }) {
    const alarm = (label: string, inDays: number, hour: number) => ({
      id: `demo-${inDays}`,
      label,
      deadlineMs: new Date(now).setHours(inDays * 24 + hour, 0, 0, 0),
      timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      status: 'scheduled' as const,
    })
    const alarms = [alarm('Water the seedlings', 1, 7), alarm('Cover the vines', 3, 17)]
    write(`${OWN_FOLDER}/clock-v1.json`, { ...emptyClock(), alarms } satisfies ClockState)
  },
}

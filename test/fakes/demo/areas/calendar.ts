import { localDayKey } from '../../../../src/lib/base/text/localDay'
import { CAREER_LEDGER, careerLedger } from '../../nuvro/careerLedger'
import type { DemoArea } from '../area'

/** Today first. */
const XP = [120, 45, 0, 80, 210, 60, 35]

/** The events are the stand-in backend's, and on a Mac none is the person's own. */
export const demo: DemoArea = {
  renew({ now, write }) {
    const days = Object.fromEntries(XP.map((xp, daysAgo) => [localDayKey(now - daysAgo * 86_400_000), xp]))
    write(`garden/${CAREER_LEDGER}`, { ...careerLedger(2640, days), today_xp: XP[0], receipts_count: 31 })
  },
  start: ({ home }) => ({ TARQUEN_WORKSPACE_FOLDER: home, TARQUEN_DISABLE_APPLE_CALENDAR: '1' }),
}

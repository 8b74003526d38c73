import { join } from 'node:path'
import { pretendMacForHome, startHomeStandIns } from '../../homePlayer/standIns'
import type { DemoArea } from '../area'

/** Olni waits in the team's sidebar to be set up. Then try "what's my newest email?", "decline Maya's lunch" or "open notes". */
export const demo: DemoArea = {
  lay: ({ write }) => write('Applications/Notes.app/Contents/Info.plist', ''),
  async start({ home }) {
    const folder = join(home, '.olni-stand-ins')
    const { env, behave } = await startHomeStandIns(folder)
    behave({ paceMs: 35 })
    // The PATH is shared with other areas, so `uv` comes from the host.
    const { PATH: _, ...settings } = env
    return { ...settings, ...pretendMacForHome(folder) }
  },
}

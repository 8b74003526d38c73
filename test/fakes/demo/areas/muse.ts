import { startFakeMuse } from '../../muse/fakeMuse'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  lay: ({ write }) => write('.nuvro/muse.json', { api_key: 'demo' }),
  start: async () => ({ TARQUEN_MUSE_URL: (await startFakeMuse()).url }),
}

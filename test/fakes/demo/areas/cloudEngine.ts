import { asCloud } from '../../backend/routes/cloudEngine'
import { startFakeBackend } from '../../backend/server'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  start: async () => ({
    TARQUEN_NUVRO2_BACKEND_URL: asCloud((await startFakeBackend()).url),
    TARQUEN_SHOW_INTERNAL_RECEIPTS: '1',
  }),
}

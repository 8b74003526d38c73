import { startFakeBackend } from '../../backend/server'
import { signInOf } from '../../backend/tokens'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  renew: ({ write }) => write('.nuvro/credentials.json', signInOf('ann')),
  async start() {
    const { url } = await startFakeBackend()
    return { TARQUEN_BACKEND_URL: url, TARQUEN_APP_URL: url }
  },
}

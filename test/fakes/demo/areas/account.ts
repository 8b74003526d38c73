import { join } from 'node:path'
import { createFakeComputers } from '../../backend/cloudComputers'
import { startFakeBackend } from '../../backend/server'
import { signInOf } from '../../backend/tokens'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  renew: ({ write }) => write('.nuvro/credentials.json', signInOf('ann')),
  async start({ home }) {
    const { url } = await startFakeBackend({ computers: createFakeComputers(join(home, '.cloud-computers')) })
    return { TARQUEN_BACKEND_URL: url, TARQUEN_APP_URL: url }
  },
}

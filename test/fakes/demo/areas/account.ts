import { join } from 'node:path'
import { createFakeComputers } from '../../backend/cloudComputers'
import { startFakeBackend } from '../../backend/server'
import { signInOf } from '../../backend/tokens'
import type { DemoArea } from '../area'

/** What belongs to somebody names the backend that knows them, so that keeps its port. */
const PORT = 47614

export const demo: DemoArea = {
  renew: ({ write }) => write('.nuvro/credentials.json', signInOf('ann')),
  async start({ home }) {
    const computers = createFakeComputers(join(home, '.cloud-computers'))
    // Where the port is taken, another demo runs.
    const { url } = await startFakeBackend({ computers, port: PORT }).catch(() =>
      startFakeBackend({ computers }),
    )
    return { TARQUEN_BACKEND_URL: url, TARQUEN_APP_URL: url }
  },
}

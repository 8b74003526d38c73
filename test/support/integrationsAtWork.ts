import { join } from 'node:path'
import type { Areas } from '../../src/assembly'
import { assembleGoogleSession } from '../../src/assembly/integrations/googleSession'
import { assembleIntegrations } from '../../src/assembly/integrations/index'
import { createBackendClient } from '../../src/lib/backend/backendClient'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { detectMachine, type Machine } from '../../src/lib/base/machine'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import type { Project } from '../../src/types'
import { signInOf } from '../fakes/backend/tokens'
import { accountAtWork } from './account'
import { fakeBridge } from './fakeIpc'
import { noAccountNeighbours } from './neighbours'

/** Connections, Google and mail as the application puts them together, with Ann signed in and one window. */
export async function integrationsAtWork({
  projects = [] as Partial<Project>[],
  machine = { ...detectMachine({}), platform: 'linux' } as Machine,
} = {}) {
  const { account, backend, clock, home, opened, telemetry, requestsTo, writeCredentials } =
    await accountAtWork({
      neighbours: { ...noAccountNeighbours, google: { beginChange: () => googleSessionGuard.beginChange() } },
    })
  const logTelemetry = (kind: string, fields?: object) => void telemetry.push({ ...fields, kind })
  const { bridge, page, tarquen } = fakeBridge()
  const listings: unknown[] = []

  const areas = {
    launch: {
      home,
      dataFolder: join(home, '.tarquen'),
      files: createFileQueue(),
      machine,
      telemetry: { logTelemetry },
    },
    application: {
      runProcessCapture: createProcessCapture({
        agentPathEnv: () => process.env,
        defaultSpawnCwdAsync: async () => home,
      }),
    },
    account: { ...account, links: { openOrdinaryExternal: async (url: string) => void opened.push(url) } },
    backend: createBackendClient({
      logTelemetry,
      nuvroSession: () => account.nuvroSession,
      googleSessionGuard: () => googleSessionGuard,
    }),
    security: { bridge, isTrustedSender: () => true },
    projects: { readProjectsAsync: async () => projects },
    notifications: {
      sources: { noteInboxSnapshot: async (listing: unknown) => void listings.push(listing) },
    },
  } as unknown as Areas
  const googleSession = assembleGoogleSession(areas)
  const { googleSessionGuard, googleProjectContext } = googleSession
  const integrations = assembleIntegrations({ ...areas, googleSession })

  /** Like the command-line tool, unknown to the application. For the same person it is a renewal. */
  function signIn(person: string): void {
    writeCredentials(signInOf(person))
    clock.ahead += 6000
  }
  signIn('ann')

  return {
    ...integrations,
    ...googleSession,
    ...{ backend, home, opened, page, requestsTo, signIn, tarquen, telemetry, listings },

    /** Runs work as a Google action of whoever is signed in. */
    async guarded<Value>(work: () => Promise<Value>): Promise<Value> {
      const answer = await googleSessionGuard.run(await googleProjectContext.personal(), async () => ({
        ok: true as const,
        value: await work(),
      }))
      if (!answer.ok) throw new Error(answer.error)
      return answer.value
    },
  }
}

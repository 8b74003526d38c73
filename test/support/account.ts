import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { configurationFeature } from '../../src/features/account/configuration'
import { externalLinksFeature } from '../../src/features/account/externalLinks'
import { type SignInWindow, signInFeature } from '../../src/features/account/signIn'
import { type Account, createAccount } from '../../src/lib/account/account'
import { createBrowserSignIn } from '../../src/lib/account/browserSignIn'
import { createExternalLinks } from '../../src/lib/account/externalLinks'
import { readSettings } from '../../src/lib/application/settings'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import type { LogTelemetry } from '../../src/lib/telemetry/logTelemetry'
import { connectedClient } from '../fakes/backend/connectedClient'
import { fakeBridge } from './fakeIpc'
import { noAccountNeighbours } from './neighbours'
import { temporaryFolder } from './temporaryFolder'

/** The account layer as the application puts it together, with a home folder, a backend and one window of its own. */
export async function accountAtWork({
  neighbours = noAccountNeighbours,
  env = {} as NodeJS.ProcessEnv,
} = {}) {
  const home = temporaryFolder()
  const clock = { ahead: 0 }
  const now = () => Date.now() + clock.ahead
  const telemetry: Record<string, unknown>[] = []
  const logTelemetry: LogTelemetry = (kind, fields) => void telemetry.push({ ...fields, kind })
  const opened: string[] = []

  const client = await connectedClient({ logTelemetry, nuvroSession: () => account.nuvroSession, now })
  const { backend, url } = client
  const settings = readSettings({ TARQUEN_BACKEND_URL: url, TARQUEN_APP_URL: url, ...env })
  const account: Account = createAccount({
    home,
    env,
    settings,
    isPackaged: true,
    ensureTarquenDirAsync: async () => join(home, '.tarquen'),
    queueFileOperation: createFileQueue().queueFileOperation,
    logTelemetry,
    backend: client,
    neighbours,
    now,
  })

  const { bridge, page, tarquen } = fakeBridge()
  const links = createExternalLinks({ openExternal: async url => void opened.push(url) })
  const signIn = createBrowserSignIn({ ...links, ...account, settings, apiJson: client.apiJson, now })
  const windows: SignInWindow[] = []
  const seen: string[] = []
  const openWindow = () =>
    windows.push({
      webContents: page,
      isDestroyed: () => false,
      isMinimized: () => true,
      restore: () => seen.push('restored'),
      show: () => seen.push('shown'),
      focus: () => seen.push('focused'),
    })
  const recheckNuvroCli = async () => ({ ok: true, detail: 'Installed.' })
  configurationFeature({ bridge, account, neighbours, recheckNuvroCli, ...client })
  externalLinksFeature({ bridge, links })
  const { handleNuvroAuthUrl } = signInFeature({
    bridge,
    account,
    signIn,
    receiveLinks: async () => true,
    mainAppWindows: () => windows,
    neighbours,
    logTelemetry,
  })

  const credentialsPath = join(home, '.nuvro/credentials.json')
  return {
    account,
    backend,
    client,
    clock,
    credentialsPath,
    handleNuvroAuthUrl,
    home,
    opened,
    openWindow,
    seen,
    tarquen,
    telemetry,
    readCredentials: () => JSON.parse(readFileSync(credentialsPath, 'utf8')),
    /** Like the command-line tool: in place, readable for all. */
    writeCredentials(content: object | string) {
      mkdirSync(join(home, '.nuvro'), { recursive: true })
      writeFileSync(credentialsPath, typeof content === 'string' ? content : JSON.stringify(content))
    },
    requestsTo: (route: string) => backend.requests.filter(request => request.route.endsWith(route)),
  }
}

import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { CliReadiness, TarquenConfig } from '../../types'
import { scratchFolder, tarquenDir } from '../application/dataFolder'
import { isSwitchedOn, type Settings } from '../application/settings'
import type { SignedInAccount } from '../backend/staleReads'
import { isDirectoryAsync } from '../base/files/fileProbes'
import type { NuvroCredentials } from './credentials'

/** The configuration as the main process uses it: with the token, which no window ever gets. */
export interface MainConfig
  extends Omit<TarquenConfig, 'signedIn' | 'accountSession' | 'legacyChatsAllowed'> {
  /** Empty when nobody is signed in. */
  authToken: string
  userId: string
}

export type GetConfigPayload = (options?: { includeCli?: boolean }) => Promise<MainConfig>

export interface ConfigurationNeeds {
  home: string
  env: NodeJS.ProcessEnv
  settings: Pick<Settings, 'backendUrl' | 'appUrl'>
  isPackaged: boolean
  ensureTarquenDirAsync: () => Promise<string>
  /** The saved sign-in, renewed where that is due. */
  currentCredentials: () => Promise<NuvroCredentials>
  isDead: (credentials: NuvroCredentials) => boolean
  /** Told who is signed in before anybody reads on their behalf. */
  noteSignedInAccount: (account: SignedInAccount) => void
  checkCliReadinessAsync: (credentials: NuvroCredentials) => Promise<CliReadiness>
}

export function createConfiguration(needs: ConfigurationNeeds) {
  const { home, env, settings, isPackaged, noteSignedInAccount } = needs
  const dataFolder = tarquenDir(home)

  function configPayloadBaseFromCreds(credentials: NuvroCredentials, cwd: string): MainConfig {
    const { token = '', userId = '', email = '' } = credentials
    return {
      mode: env.TARQUEN_MODE === 'remote' ? 'remote' : 'local',
      backendUrl: settings.backendUrl,
      appUrl: settings.appUrl,
      agentId: env.TARQUEN_AGENT_ID ?? '',
      authToken: env.TARQUEN_AUTH_TOKEN || token,
      signInExpired: !env.TARQUEN_AUTH_TOKEN && needs.isDead(credentials),
      userId,
      userEmail: email,
      cwd,
      internalBuild:
        !isPackaged || env.TARQUEN_INTERNAL === '1' || env.TARQUEN_MODE?.toLowerCase() === 'internal',
      debug: {
        showInternalReceipts: isSwitchedOn(env.TARQUEN_SHOW_INTERNAL_RECEIPTS),
        receiptsDir: join(dataFolder, 'receipts'),
        telemetryFile: join(dataFolder, 'telemetry.jsonl'),
        voiceTelemetryFile: join(dataFolder, 'voice-telemetry.jsonl'),
      },
    }
  }

  /** Where chats without a project work. */
  async function defaultConfigCwdAsync(): Promise<string> {
    if (env.TARQUEN_CWD && (await isDirectoryAsync(env.TARQUEN_CWD))) return env.TARQUEN_CWD
    const scratch = scratchFolder(home)
    if (!(await isDirectoryAsync(scratch))) {
      await needs.ensureTarquenDirAsync()
      await mkdir(scratch, { recursive: true })
    }
    return scratch
  }

  const getConfigPayloadAsync: GetConfigPayload = async ({ includeCli = true } = {}) => {
    const cwd = await defaultConfigCwdAsync()
    const credentials = await needs.currentCredentials()
    const config = configPayloadBaseFromCreds(credentials, cwd)
    noteSignedInAccount(config)
    return includeCli ? { ...config, cli: await needs.checkCliReadinessAsync(credentials) } : config
  }

  return {
    defaultConfigCwdAsync,
    getConfigPayloadAsync,

    /** For requests that need a signed-in person. A page may name the backend it means, but not choose one. */
    async mainAccountForRequest(requestedBackendUrl?: unknown): Promise<MainConfig> {
      const config = await getConfigPayloadAsync({ includeCli: false })
      if (requestedBackendUrl !== undefined && requestedBackendUrl !== config.backendUrl) {
        throw new Error('Backend override is not allowed.')
      }
      if (!config.authToken) throw new Error('Sign in to Nuvro to continue.')
      return config
    },
  }
}

/** Settings from the environment, else from the `.env` files in the application's own folder. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { singleFlight } from '../base/async/singleFlight'
import { isRecent } from '../base/durations'
import { parseDotenv } from '../base/process/parseDotenv'

const LOCAL_ENV_CACHE_MS = 5000

type Values = Record<string, string>

export interface LocalEnvNeeds {
  appFolder: string
  env: NodeJS.ProcessEnv
  now?: () => number
}

export function createLocalEnv({ appFolder, env, now = Date.now }: LocalEnvNeeds) {
  let known: { values: Values; loadedAt: number } | undefined
  const readOnce = singleFlight(readAgain)

  const isFresh = () => known !== undefined && isRecent(known.loadedAt, LOCAL_ENV_CACHE_MS, now())

  async function readAgain(): Promise<Values> {
    const [shared, own] = await Promise.all(
      ['.env', '.env.local'].map(name => valuesIn(join(appFolder, name))),
    )
    known = { values: { ...shared, ...own }, loadedAt: now() }
    return known.values
  }

  async function loadLocalEnvFiles(): Promise<Values> {
    if (known && isFresh()) return { ...known.values }
    return { ...(await readOnce()) }
  }

  return {
    loadLocalEnvFiles,
    localEnvValueAsync: async (key: string): Promise<string> =>
      env[key] || ((await loadLocalEnvFiles())[key] ?? ''),

    /** For callers that can't wait: what is known now. The next call knows what the files say. */
    localEnvValue(key: string): string {
      if (env[key]) return env[key]
      if (!isFresh()) loadLocalEnvFiles()
      return known?.values[key] ?? ''
    },
  }
}

const valuesIn = (file: string) => readFile(file, 'utf8').then(parseDotenv, (): Values => ({}))

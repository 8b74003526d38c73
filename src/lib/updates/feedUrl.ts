/** Where updates come from. As downloaded code is run, the environment can't redirect a released build. */
import { realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, isAbsolute, join } from 'node:path'
import { UPDATE_HOST } from '../application/settings'
import { pathIsUnder } from '../base/files/pathIsUnder'

const FEED_NAMES: Partial<Record<NodeJS.Platform, string>> = { win32: 'win', darwin: 'mac' }

export const defaultUpdateFeedUrl = (platform: NodeJS.Platform): string =>
  `https://${UPDATE_HOST}/downloads/updates/${FEED_NAMES[platform] ?? 'linux'}`

export interface FeedRules {
  packaged: boolean
  isolatedTest: boolean
  defaultFeed: string
}

export function resolveUpdateFeedUrl(
  override: string | undefined,
  { packaged, isolatedTest, defaultFeed }: FeedRules,
): string {
  if (!override || !URL.canParse(override) || (packaged && !isolatedTest)) return defaultFeed
  const { protocol, username, password, search, hash, origin, pathname } = new URL(override)
  const isPlain = ['https:', 'http:'].includes(protocol) && !(username || password || search || hash)
  return isPlain ? origin + pathname.replace(/\/$/, '') : defaultFeed
}

/** A test of updates whose files are all in a temporary folder of its own. */
export function isIsolatedUpdateTest(
  env: NodeJS.ProcessEnv,
  userData: string,
  temporary = tmpdir(),
): boolean {
  const named = env.TARQUEN_UPDATE_SMOKE_USER_DATA ?? ''
  if (env.NODE_ENV !== 'test' || env.TARQUEN_UPDATE_SMOKE !== '1' || !isAbsolute(named)) return false
  try {
    const folder = canonical(named)
    return pathIsUnder(dirname(folder), realpathSync(temporary)) && folder === canonical(userData)
  } catch {
    return false
  }
}

/** The folder itself needn't exist yet. */
const canonical = (path: string) => join(realpathSync(dirname(path)), basename(path))

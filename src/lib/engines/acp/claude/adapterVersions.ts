/**
 * Keeps Claude's adapter current. The engine table pins a version that is known to work; once a day the latest is
 * looked up, and new processes run that until it has failed to start once.
 */
import { join } from 'node:path'
import { tarquenDir } from '../../../application/dataFolder'
import { singleFlight } from '../../../base/async/singleFlight'
import { DAY_MS } from '../../../base/durations'
import type { QueueFileOperation } from '../../../base/files/fileQueue'
import { createJsonFile } from '../../../base/files/jsonFile'
import { listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'

const PACKAGE = '@agentclientprotocol/claude-agent-acp'
const CHECK_INTERVAL_MS = DAY_MS
const MOST_BAD_VERSIONS = 20

interface AdapterState {
  latest: string | null
  checkedAt: number
  /** Versions that failed to start, the oldest first. */
  bad: string[]
}

export interface AdapterChoice {
  args: string[]
  /** Both are null for a command that doesn't name the package with a version. */
  version: string | null
  pinned: string | null
  upgraded: boolean
}

export interface AdapterVersionsNeeds {
  home: string
  queueFileOperation: QueueFileOperation
  /** The registry's document of a package's latest version. */
  fetchLatest: (packageName: string) => Promise<unknown>
  now?: () => number
}

export type AdapterVersions = ReturnType<typeof createAdapterVersions>

export function createAdapterVersions({
  home,
  queueFileOperation,
  fetchLatest,
  now = Date.now,
}: AdapterVersionsNeeds) {
  const file = createJsonFile({
    file: join(tarquenDir(home), 'claude-acp-adapter.json'),
    empty: stateIn({}),
    valueIn: stateIn,
    queueFileOperation,
  })
  // Without the file the pinned version runs, which is no harm.
  const read = () => file.read().catch(() => stateIn({}))
  const save = (change: (state: AdapterState) => Partial<AdapterState>) =>
    file.change(state => ({ ...state, ...change(state) })).catch(() => {})

  return {
    async resolveClaudeAdapterArgs(args: string[]): Promise<AdapterChoice> {
      const pinned = pinnedAdapterVersion(args)
      const { latest, bad } = await read()
      if (!pinned || !latest || !isNewerVersion(latest, pinned) || bad.includes(latest))
        return { args, version: pinned, pinned, upgraded: false }
      const upgraded = args.map(arg => (namesPackage(arg) ? `${PACKAGE}@${latest}` : arg))
      return { args: upgraded, version: latest, pinned, upgraded: true }
    },

    markAdapterVersionBad: (version: string) =>
      save(({ bad }) => ({ bad: [...new Set([...bad, version])].slice(-MOST_BAD_VERSIONS) })),

    /** Never fails. The day is used up before the question, so a registry that is down isn't asked at every turn. */
    refreshLatestAdapterVersion: singleFlight(async (): Promise<void> => {
      if (now() - (await read()).checkedAt < CHECK_INTERVAL_MS) return
      await save(() => ({ checkedAt: now() }))
      const latest = trimmedTextOf(recordOf(await fetchLatest(PACKAGE).catch(() => undefined)).version)
      if (isVersion(latest)) await save(() => ({ latest }))
    }),
  }
}

export function pinnedAdapterVersion(args: readonly string[]): string | null {
  const version = args.find(namesPackage)?.slice(PACKAGE.length + 1) ?? ''
  return isVersion(version) ? version : null
}

const namesPackage = (arg: string) => arg.startsWith(`${PACKAGE}@`)

const isVersion = (text: string) => /^\d+\.\d+\.\d+$/.test(text)

const isNewerVersion = (candidate: string, floor: string) =>
  isVersion(candidate) && candidate.localeCompare(floor, 'en', { numeric: true }) > 0

function stateIn(json: unknown): AdapterState {
  const { latest, checkedAt, bad } = recordOf(json)
  return {
    latest: textOf(latest) || null,
    checkedAt: numberOf(checkedAt) ?? 0,
    bad: listOf(bad).filter(version => typeof version === 'string'),
  }
}

/**
 * Which engines stand ready on this computer, in one record. A window that opens gets what can be told by looking for
 * the programs; the setup screens have them run. Both share for some seconds what was found.
 */
import { isAbsolute } from 'node:path'
import type { ClaudeCliReadiness, CliReadiness, CodexCliReadiness } from '../../types'
import type { Account } from '../account/account'
import type { NuvroCredentials } from '../account/credentials'
import { isRecent } from '../base/durations'
import type { AgentPathEnv } from '../base/process/agentPathEnv'
import { pathsOnPath } from '../base/process/findExecutable'
import { buildCursorEngineReadiness } from '../productCli/cursorReadiness'
import {
  ANTIGRAVITY_BIN_NAME,
  antigravityStartupReadinessFromPathScan,
} from './acp/antigravity/antigravityProgram'
import type { createClaudeReadiness } from './claude/claudeReadiness'
import type { CodexReadiness, ReadinessOptions } from './codex/codexReadiness'
import { type EngineSearch, firstExistingFileSync } from './findEngine'
import { GROK_BIN_NAME, grokStartupReadinessFromPathScan } from './grok/grokProgram'
import { createLocalEnv } from './localEnv'
import { museConnectionStatus } from './muse/museKey'
import { readinessByPath } from './readinessByPath'

const DEFAULT_CACHE_MS = 15_000

export interface CliReadinessNeeds {
  home: string
  env: NodeJS.ProcessEnv
  appFolder: string
  agentPathEnv: AgentPathEnv
  search: Pick<
    EngineSearch,
    | 'codexBinaryCandidates'
    | 'devinCandidates'
    | 'grokCandidates'
    | 'antigravityCandidates'
    | 'findGrokBinaryAsync'
    | 'findAntigravityBinaryAsync'
  >
  claude: { readiness: ReturnType<typeof createClaudeReadiness> }
  codex: { readiness: CodexReadiness }
  account: Pick<Account, 'loadNuvroCreds' | 'loadNuvroCredsAsync'>
  now?: () => number
}

/** Cursor comes with the application and follows the person's sign-in: it is told anew each time. */
type FoundEngines = Omit<CliReadiness, 'cursor'>

export function createCliReadiness(needs: CliReadinessNeeds) {
  const { home, env, search, claude, codex, account, now = Date.now } = needs
  const { localEnvValue, localEnvValueAsync } = createLocalEnv(needs)
  const lifetimeMs = Number(env.TARQUEN_CLI_READINESS_CACHE_MS || DEFAULT_CACHE_MS)
  let known: { engines: FoundEngines; at: number } | undefined
  let timesCleared = 0

  const remembered = () => (known && isRecent(known.at, lifetimeMs, now()) ? known.engines : undefined)

  function remember(engines: FoundEngines): FoundEngines {
    known = { engines, at: now() }
    return engines
  }

  /** A check that began before the cache was cleared may tell of the account before. Only its asker gets it. */
  async function keptUnlessOutdated<Found>(check: Promise<Found>, keep: (found: Found) => unknown) {
    const clearedBefore = timesCleared
    const found = await check
    if (timesCleared === clearedBefore) keep(found)
    return found
  }

  /** Whether these are signed in shows only when they are used. Each path is empty where there is no program. */
  const knownByPath = (grok: string, antigravity: string) => ({
    devin: readinessByPath(firstExistingFileSync(search.devinCandidates()), {
      name: 'Devin',
      program: 'devin',
      advice: 'Install Devin to use this engine.',
    }),
    grok: grokStartupReadinessFromPathScan(grok),
    antigravity: antigravityStartupReadinessFromPathScan(antigravity),
    muse: museConnectionStatus(home, env),
  })

  function lookForPrograms(): FoundEngines {
    const codexBin = env.TARQUEN_CODEX_BIN || firstExistingFileSync(search.codexBinaryCandidates()) || 'codex'
    return {
      claude: claude.readiness.checkClaudeStartupReadiness(),
      codex: codexByItsPath(codexBin),
      ...knownByPath(
        lookFor(GROK_BIN_NAME, search.grokCandidates()),
        lookFor(ANTIGRAVITY_BIN_NAME, search.antigravityCandidates()),
      ),
    }
  }

  /** Looks where the lanes look, too: an engine that is missing here isn't checked again. */
  const lookFor = (name: string, candidates: string[]) =>
    firstExistingFileSync([...candidates, ...pathsOnPath(needs.agentPathEnv(), name)])

  async function runClaude(): Promise<ClaudeCliReadiness> {
    const found = await claude.readiness.checkClaudeStartupReadinessAsync()
    return wasTooSlow(found)
      ? { ...found, ...claude.readiness.checkClaudeStartupReadiness(found.command) }
      : found
  }

  async function runCodex(options?: ReadinessOptions): Promise<CodexCliReadiness> {
    const found = await codex.readiness.checkCodexStartupReadinessAsync(null, options)
    return wasTooSlow(found) ? { ...found, ...codexByItsPath(found.command) } : found
  }

  async function runPrograms(options?: ReadinessOptions): Promise<FoundEngines> {
    const [claudeReadiness, codexReadiness, ...others] = await Promise.all([
      runClaude(),
      runCodex(options),
      search.findGrokBinaryAsync(),
      search.findAntigravityBinaryAsync(),
    ])
    // A bare name stands for a program that lies nowhere.
    const [grok, antigravity] = others.map(command => (isAbsolute(command) ? command : ''))
    return { claude: claudeReadiness, codex: codexReadiness, ...knownByPath(grok!, antigravity!) }
  }

  function withCursor(
    engines: FoundEngines,
    { token }: NuvroCredentials,
    cursorApiKey: string,
  ): CliReadiness {
    const nuvroSignedIn = Boolean(token || env.TARQUEN_AUTH_TOKEN)
    return { ...engines, cursor: buildCursorEngineReadiness({ env, cursorApiKey, nuvroSignedIn }) }
  }

  const withKnownCursor = (engines: FoundEngines) =>
    withCursor(engines, account.loadNuvroCreds(), localEnvValue('CURSOR_API_KEY'))

  /** Merges fresher entries of some engines. What is known of the others stays, however old it is. */
  function updateCliReadinessCache(fresher: Partial<FoundEngines>): CliReadiness {
    const base = known?.engines ?? lookForPrograms()
    const picked = (Object.keys(fresher) as (keyof FoundEngines)[]).map(name => [
      name,
      pickFreshCliEntry<EngineEntry>(fresher[name], base[name]),
    ])
    return withKnownCursor(remember({ ...base, ...Object.fromEntries(picked) }))
  }

  return {
    /** Starts nothing and waits for nothing. */
    checkCliReadiness: (): CliReadiness => withKnownCursor(remembered() ?? remember(lookForPrograms())),

    updateCliReadinessCache,

    /** Runs the program for each of its accounts. */
    checkClaudeAccounts: () =>
      keptUnlessOutdated(runClaude(), found => updateCliReadinessCache({ claude: found })),

    checkCodexAccounts: (options?: ReadinessOptions) =>
      keptUnlessOutdated(runCodex(options), found => updateCliReadinessCache({ codex: found })),

    async checkCliReadinessAsync(
      credentials?: NuvroCredentials,
      options?: ReadinessOptions,
    ): Promise<CliReadiness> {
      const engines = remembered() ?? (await keptUnlessOutdated(runPrograms(options), remember))
      const signIn = credentials ?? (await account.loadNuvroCredsAsync())
      return withCursor(engines, signIn, await localEnvValueAsync('CURSOR_API_KEY'))
    },

    /** Something was installed, an account has changed, or somebody wants to know it anew. */
    clearCliReadinessCache(): void {
      known = undefined
      timesCleared++
    },
  }
}

interface EngineEntry {
  ok: boolean
  /** True or false only where the sign-in was really checked. */
  auth?: boolean | null
}

/** A check of the sign-in counts for more than a glance, and a glance that finds the engine for more than one that doesn't. */
export function pickFreshCliEntry<Entry extends EngineEntry>(
  newer?: Entry,
  older?: Entry,
): Entry | undefined {
  if (!newer || !older) return newer ?? older
  const both = [newer, older]
  return both.find(({ auth }) => typeof auth === 'boolean') ?? both.find(({ ok }) => ok) ?? newer
}

/** On a busy computer, a program may take longer than a check waits. Then only its path tells something. */
const wasTooSlow = (found: ClaudeCliReadiness | CodexCliReadiness): boolean =>
  Object.values(found).some(text => / timed out after \d+ms$/.test(String(text)))

/** A path proves that Codex is there. Only a check that starts it may say that it is missing. */
function codexByItsPath(command: string): CodexCliReadiness {
  const isFound = isAbsolute(command)
  const check = isFound ? 'Full check runs on first use.' : 'Not checked.'
  return {
    ok: isFound,
    status: isFound ? 'ok' : 'unknown',
    verified: false,
    command,
    detail: isFound ? `Found on this Mac. ${check}` : 'Install Codex to use this engine.',
    appServer: null,
    appServerDetail: check,
    auth: null,
    authDetail: check,
  }
}

/**
 * Whether Codex can take turns. It may be there and still be too old for an app server, signed out, or unable to start
 * one; each account profile is asked in that order, and only the active one has to start a server for it.
 */
import type { CodexAccountProfile, CodexAccountsStatus, CodexCliReadiness } from '../../../types'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import type { EngineAccounts } from '../engineAccounts'
import { type EngineSearch, localEngineSetupMessage } from '../findEngine'
import { firstOutputLine } from '../firstOutputLine'
import { type AppServerCheckNeeds, createAppServerCheck } from './appServerCheck'

const CHECK = { timeoutMs: 5000, maxOutput: 4000 }
const LOGIN_CHECK = { ...CHECK, timeoutMs: 7000 }
const LONGEST_QUOTE = 300

/** With an API key Codex has nobody to log in. */
const SIGNED_IN = /\blogged in\b|\bAPI key configured\b/i
const SIGNED_OUT = /\bnot logged in\b/i

export interface CodexReadinessNeeds extends Pick<AppServerCheckNeeds, 'defaultConfigCwdAsync'> {
  search: Pick<EngineSearch, 'findCodexBinaryAsync'>
  accounts: EngineAccounts<CodexAccountProfile>
  runProcessCapture: RunProcessCapture
}

export interface CodexLoginStatus {
  ok: boolean
  detail: string
  /** The exit code. */
  status: number | null
}

export interface ReadinessOptions {
  /** Starts no server. */
  quick?: boolean
}

export type CodexReadiness = ReturnType<typeof createCodexReadiness>

export function createCodexReadiness({
  search,
  accounts,
  runProcessCapture,
  defaultConfigCwdAsync,
}: CodexReadinessNeeds) {
  const { accountEnv } = accounts
  const runCodexAppServerHealthCheck = createAppServerCheck({ accountEnv, defaultConfigCwdAsync })

  async function codexLoginStatus(codexBin: string, profile: CodexAccountProfile): Promise<CodexLoginStatus> {
    const run = await runProcessCapture(codexBin, ['login', 'status'], {
      ...LOGIN_CHECK,
      env: accountEnv(profile),
    })
    const output = run.stdout + run.stderr
    const ok = run.ok && SIGNED_IN.test(output) && !SIGNED_OUT.test(output)
    const fallback = run.ok ? 'Logged in.' : 'Run codex login --device-auth.'
    return { ok, detail: firstOutputLine(run, fallback), status: run.status }
  }

  async function checkCodexProfileReadiness(
    codexBin: string,
    profile: CodexAccountProfile,
    { full = false } = {},
  ): Promise<CodexAccountProfile> {
    const env = accountEnv(profile)
    const found = (facts: Partial<CodexAccountProfile>) => ({ ...profile, active: false, ...facts })

    const version = await runProcessCapture(codexBin, ['--version'], { ...CHECK, env })
    if (!version.ok) {
      return found({
        ok: false,
        auth: false,
        appServer: false,
        detail: localEngineSetupMessage('codex'),
        authDetail: 'not checked',
        appServerDetail: firstOutputLine(version, 'Codex CLI is not available.'),
      })
    }
    const appServer = await runProcessCapture(codexBin, ['app-server', '--help'], { ...CHECK, env })
    if (!appServer.ok) {
      return found({
        ok: false,
        auth: null,
        appServer: false,
        detail: localCodexAppServerMessage(firstOutputLine(appServer, '')),
        authDetail: 'not checked',
        appServerDetail: firstOutputLine(appServer, 'app-server unavailable'),
      })
    }
    const login = await codexLoginStatus(codexBin, profile)
    if (!login.ok) {
      return found({
        ok: false,
        auth: false,
        appServer: true,
        detail: `${profile.label}: sign in with codex login --device-auth.`,
        authDetail: login.detail,
        appServerDetail: 'app-server command available',
      })
    }
    if (!full) {
      return found({
        ok: true,
        auth: true,
        appServer: true,
        detail: `${profile.label}: signed in.`,
        authDetail: login.detail,
        appServerDetail: 'app-server check runs when active',
      })
    }
    const health = await runCodexAppServerHealthCheck(codexBin, profile)
    return found({
      ok: health.ok,
      auth: true,
      appServer: health.ok,
      detail: health.ok
        ? `${profile.label}: app-server ready (${login.detail}).`
        : `${profile.label}: app-server failed after login.`,
      authDetail: login.detail,
      appServerDetail: health.detail,
    })
  }

  /** One profile after the other, so that at most one server runs for it. */
  async function buildCodexAccountsStatus(
    codexBin: string,
    { quick = false }: ReadinessOptions = {},
  ): Promise<CodexAccountsStatus> {
    const { activeProfileId, profiles } = await accounts.load()
    const checked: CodexAccountProfile[] = []
    for (const profile of profiles) {
      const active = profile.id === activeProfileId
      const readiness = await checkCodexProfileReadiness(codexBin, profile, { full: active && !quick })
      checked.push({ ...readiness, active })
    }
    return { activeProfileId, profiles: checked }
  }

  return {
    codexLoginStatus,
    runCodexAppServerHealthCheck,
    checkCodexProfileReadiness,
    buildCodexAccountsStatus,

    /** Runs the program. */
    async checkCodexStartupReadinessAsync(
      codexBin: string | null = null,
      options: ReadinessOptions = {},
    ): Promise<CodexCliReadiness> {
      const command = codexBin || (await search.findCodexBinaryAsync())
      const status = await buildCodexAccountsStatus(command, options)
      const active = status.profiles.find(profile => profile.active) ?? status.profiles[0]!
      return {
        ok: Boolean(active.ok),
        status: active.ok ? 'ok' : 'missing',
        verified: true,
        command,
        detail: active.detail || localEngineSetupMessage('codex'),
        appServer: Boolean(active.appServer),
        appServerDetail: active.appServerDetail || 'not checked',
        auth: Boolean(active.auth),
        authDetail: active.authDetail || 'not checked',
        activeProfileId: status.activeProfileId,
        accountLabel: active.label,
        codexHome: active.codexHome,
        accounts: status,
      }
    },
  }
}

function localCodexAppServerMessage(said: string): string {
  const message =
    'Local Codex is installed but this version does not expose app-server. Use the manual setup command in Settings > Local AI to update Codex.'
  return said ? `${message}\n\nCodex said: ${said.slice(0, LONGEST_QUOTE)}` : message
}

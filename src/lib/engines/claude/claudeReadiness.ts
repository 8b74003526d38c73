/**
 * Whether Claude Code can take turns. The start of the application only looks for the program; Settings and the setup
 * screens have it run, once for its version and once for its sign-in, under every account profile. No check asks a model.
 */
import { isAbsolute } from 'node:path'
import type { ClaudeAccountProfile, ClaudeAccountsStatus, ClaudeCliReadiness } from '../../../types'
import { messageOf } from '../../base/errors'
import { isRecord, jsonOf } from '../../base/json/json'
import type { ProcessCapture, RunProcessCapture } from '../../base/process/runProcessCapture'
import type { EngineAccounts } from '../engineAccounts'
import { type EngineSearch, firstExistingFileSync, localEngineSetupMessage } from '../findEngine'
import { firstOutputLine } from '../firstOutputLine'
import type { ClaudeEnvironment } from './claudeEnvironment'

const CHECK = { timeoutMs: 5000, forceKillAfterMs: 1000 }
const SIGN_IN = 'Run claude auth login.'

/**
 * Up to 2.1.39, Claude has no such command, and takes its words for a prompt: a check of the sign-in would begin a turn that
 * the person pays for. With an option that it doesn't know, it only refuses.
 */
export const ASK_FOR_SIGN_IN = ['auth', 'status', '--json']
const IS_OLDER = /unknown option '--json'/

export interface ClaudeSignIn {
  ok: boolean
  detail: string
  email?: string | null
  authMethod?: string | null
  subscriptionType?: string | null
  orgName?: string | null
}

export interface ClaudeReadinessNeeds {
  env: NodeJS.ProcessEnv
  search: Pick<EngineSearch, 'claudeCandidates' | 'findClaudeBinaryAsync'>
  accounts: EngineAccounts<ClaudeAccountProfile>
  environment: Pick<ClaudeEnvironment, 'shouldUseClaudeProxy' | 'proxyToken'>
  runProcessCapture: RunProcessCapture
}

export function createClaudeReadiness({
  env,
  search,
  accounts,
  environment,
  runProcessCapture,
}: ClaudeReadinessNeeds) {
  async function checkClaudeAuth(
    claudeBin: string,
    profile = accounts.defaultProfile(),
  ): Promise<ClaudeSignIn> {
    if (environment.shouldUseClaudeProxy()) {
      return (await environment.proxyToken())
        ? { ok: true, detail: 'Nuvro Claude proxy configured' }
        : { ok: false, detail: 'Sign in to Nuvro before using the Claude proxy.' }
    }
    try {
      const run = await runProcessCapture(claudeBin, ASK_FOR_SIGN_IN, {
        ...CHECK,
        env: accounts.accountEnv(profile),
      })
      return run.error ? { ok: false, detail: run.error } : signInFrom(run)
    } catch (error) {
      return { ok: false, detail: messageOf(error) }
    }
  }

  async function checkClaudeProfileReadiness(
    claudeBin: string,
    profile: ClaudeAccountProfile,
  ): Promise<ClaudeAccountProfile> {
    const run = await runProcessCapture(claudeBin, ['--version'], {
      ...CHECK,
      env: accounts.accountEnv(profile),
      maxOutput: 4000,
    })
    if (!run.ok) {
      return {
        ...profile,
        active: false,
        ok: false,
        auth: false,
        detail: localEngineSetupMessage('claude'),
        versionDetail: firstOutputLine(run, 'Claude CLI is not available.'),
        authDetail: 'not checked',
      }
    }
    const signIn = await checkClaudeAuth(claudeBin, profile)
    const account = signIn.detail && ` (${signIn.detail})`
    return {
      ...profile,
      active: false,
      ok: signIn.ok,
      auth: signIn.ok,
      detail: signIn.ok
        ? `${profile.label}: signed in${account}.`
        : `${profile.label}: sign in with claude auth login.`,
      versionDetail: firstOutputLine(run, 'Claude CLI ready.'),
      authDetail: signIn.detail,
      email: signIn.email ?? null,
      authMethod: signIn.authMethod ?? null,
      subscriptionType: signIn.subscriptionType ?? null,
    }
  }

  async function buildClaudeAccountsStatus(claudeBin: string): Promise<ClaudeAccountsStatus> {
    const { activeProfileId, profiles } = await accounts.load()
    const checked: ClaudeAccountProfile[] = []
    for (const profile of profiles) {
      const readiness = await checkClaudeProfileReadiness(claudeBin, profile)
      checked.push({ ...readiness, active: profile.id === activeProfileId })
    }
    return { activeProfileId, profiles: checked }
  }

  return {
    checkClaudeAuth,
    checkClaudeProfileReadiness,
    buildClaudeAccountsStatus,

    /** Runs the program. */
    async checkClaudeStartupReadinessAsync(claudeBin?: string): Promise<ClaudeCliReadiness> {
      const command = claudeBin || (await search.findClaudeBinaryAsync())
      const status = await buildClaudeAccountsStatus(command)
      const active = status.profiles.find(profile => profile.active) ?? status.profiles[0]!
      return {
        ok: Boolean(active.ok),
        status: active.ok ? 'ok' : 'missing',
        command,
        detail: active.detail || 'Install the local Claude CLI and sign in.',
        versionDetail: active.versionDetail || 'not checked',
        auth: Boolean(active.auth),
        authDetail: active.authDetail || 'not checked',
        runtime: null,
        runtimeDetail: 'Runtime check runs only when requested.',
        proxy: environment.shouldUseClaudeProxy(),
        activeProfileId: status.activeProfileId,
        accountLabel: active.label,
        claudeConfigDir: active.claudeConfigDir,
        accounts: status,
      }
    },

    /** Starts nothing and waits for nothing. */
    checkClaudeStartupReadiness(claudeBin = env.TARQUEN_CLAUDE_BIN || 'claude'): ClaudeCliReadiness {
      const found = isAbsolute(claudeBin) ? claudeBin : firstExistingFileSync(search.claudeCandidates())
      return {
        ok: found !== '',
        status: found ? 'ok' : 'unknown',
        command: found || claudeBin,
        detail: found
          ? 'Claude detected; runtime check deferred until use.'
          : 'Install the local Claude CLI and sign in.',
        versionDetail: found ? 'detected' : 'not found',
        auth: null,
        authDetail: found ? 'Auth check deferred until use.' : 'not checked',
        runtime: null,
        runtimeDetail: 'Runtime check deferred until use.',
        proxy: environment.shouldUseClaudeProxy(),
      }
    },
  }
}

/** What `claude auth status` tells. Newer programs answer in JSON, older ones in a sentence. */
export function signInFrom(run: ProcessCapture): ClaudeSignIn {
  const output = outputOf(run)
  if (IS_OLDER.test(output)) return { ok: true, detail: 'checked when used' }
  const status = jsonOf(output)
  const isSignedOut = !run.ok || /\bnot logged in\b|\blogged out\b|loggedIn"?\s*:\s*false/i.test(output)
  if (isSignedOut) return { ok: false, detail: (!isRecord(status) && output) || SIGN_IN }
  if (isRecord(status) && status.loggedIn === true) {
    const fields = Object.fromEntries(
      ['email', 'authMethod', 'subscriptionType', 'orgName'].map(name => [name, stringOrNull(status[name])]),
    )
    const account = fields.email || fields.orgName || 'Claude account'
    const plan = fields.subscriptionType ? ` (${fields.subscriptionType})` : ''
    return { ok: true, detail: account + plan, ...fields }
  }
  if (/loggedIn"?\s*:\s*true|logged in/i.test(output)) {
    return { ok: true, detail: firstOutputLine(run, 'Claude is signed in.') }
  }
  return { ok: false, detail: output || SIGN_IN }
}

const outputOf = ({ stdout, stderr }: Pick<ProcessCapture, 'stdout' | 'stderr'>) =>
  `${stdout}${stderr}`.replaceAll('\r', '').trim()

const stringOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

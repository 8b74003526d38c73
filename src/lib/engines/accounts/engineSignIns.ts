/** Signs the person in to Claude Code and Codex, and chooses which of their accounts the chats use. */
import { randomUUID } from 'node:crypto'
import type { RunningWork } from '../../application/requests/runningWork'
import { textOf } from '../../base/json/fields'
import {
  type AccountKind,
  CLAUDE_ACCOUNTS,
  CODEX_ACCOUNTS,
  type EngineAccounts,
  type ProfileFields,
  sanitizeAccountId,
} from '../engineAccounts'
import type { Engines } from '../engines'
import { type LoginCommand, type LoginRun, startLoginRun } from './loginRun'
import { createManagedProfiles } from './managedProfiles'

const LONGEST_EMAIL = 200

export interface EngineSignInsNeeds {
  engines: Pick<Engines, 'claude' | 'codex' | 'search' | 'clearCliReadinessCache'>
  /** Ends the running agents of one ACP engine. */
  stopHelpersOf: (engineId: string) => void
  defaultSpawnCwdAsync: () => Promise<string>
  runningWork: RunningWork
}

export interface LoginRequest {
  profileId?: string
  /** For a new profile. */
  label?: string
  mode?: string
  email?: string
}

/** What differs between the engines. */
interface SignInWay<Profile extends ProfileFields, Facts> extends Pick<LoginCommand, 'name' | 'prompt'> {
  kind: AccountKind<Profile>
  accounts: EngineAccounts<Profile>
  findProgram(): Promise<string>
  /** The command's arguments, and what windows are told of the run beside its progress. */
  plan(request: LoginRequest, profile: Profile): { args: string[]; facts: Facts }
  /** A process goes on with the sign-in that it was started under. */
  stopProcesses(): void
}

export type EngineSignIns = ReturnType<typeof createEngineSignIns>

export function createEngineSignIns(needs: EngineSignInsNeeds) {
  const { claude, codex, search } = needs.engines

  const signIns = {
    claude: createSignIn(needs, {
      kind: CLAUDE_ACCOUNTS,
      accounts: claude.accounts,
      findProgram: search.findClaudeBinaryAsync,
      name: 'claude auth login',
      prompt: /https?:\/\/|browser|login|code|authentication/i,
      plan(request, { claudeConfigDir }) {
        const mode = request.mode === 'console' ? 'console' : 'claudeai'
        const email = textOf(request.email).slice(0, LONGEST_EMAIL)
        const args = ['auth', 'login', `--${mode}`, ...(email ? ['--email', email] : [])]
        return { args, facts: { mode, claudeConfigDir } as const }
      },
      stopProcesses() {
        claude.stopAllWarm()
        needs.stopHelpersOf('claude-acp')
      },
    }),

    codex: createSignIn(needs, {
      kind: CODEX_ACCOUNTS,
      accounts: codex.accounts,
      findProgram: search.findCodexBinaryAsync,
      name: 'codex login',
      prompt: /https?:\/\/|device|code|browser|login/i,
      plan(request, { codexHome }) {
        const mode = request.mode === 'browser' ? 'browser' : 'device'
        const args = mode === 'device' ? ['login', '--device-auth'] : ['login']
        return { args, facts: { mode, codexHome } as const }
      },
      stopProcesses: codex.stopAllCodex,
    }),
  }
  needs.runningWork.enter('engineLogins', {
    end() {
      signIns.claude.endRuns()
      signIns.codex.endRuns()
    },
  })
  return signIns
}

function createSignIn<Profile extends ProfileFields, Facts extends object>(
  { engines: { clearCliReadinessCache }, defaultSpawnCwdAsync }: EngineSignInsNeeds,
  { kind, accounts, name, prompt, findProgram, plan, stopProcesses }: SignInWay<Profile, Facts>,
) {
  const profiles = createManagedProfiles(kind, accounts)
  /** Finished ones stay, so that a window can still read how they went. */
  const runs = new Map<string, { run: LoginRun; facts: Facts & { profileId: string; label: string } }>()

  function loginStatus(loginId: string) {
    const known = runs.get(loginId)
    if (!known) return { ok: false, pending: false, done: true, error: `Unknown ${kind.name} login run.` }
    return { ...known.run.progress(), loginId, ...known.facts }
  }

  return {
    loginStatus,

    /** Answers once there is something to show, usually a link or a code. The run goes on. */
    async startLogin(request: LoginRequest) {
      const profile = await profiles.ensure(request)
      await profiles.seed(profile)
      clearCliReadinessCache()
      if (profile.id === (await accounts.load()).activeProfileId) stopProcesses()

      const { args, facts } = plan(request, profile)
      const run = startLoginRun({
        program: await findProgram(),
        args,
        cwd: await defaultSpawnCwdAsync(),
        env: accounts.accountEnv(profile),
        name,
        prompt,
        onDone: clearCliReadinessCache,
      })
      const loginId = randomUUID()
      runs.set(loginId, { run, facts: { ...facts, profileId: profile.id, label: profile.label } })
      await run.firstWords
      return loginStatus(loginId)
    },

    /** Fails, and stops nothing, when there is no such profile or the choice can't be saved. */
    async switchAccount(profileId: unknown): Promise<void> {
      const activeProfileId = sanitizeAccountId(profileId)
      await accounts.change(state => {
        if (state.profiles.some(({ id }) => id === activeProfileId)) return { ...state, activeProfileId }
        throw new Error(`Unknown ${kind.name} account: ${profileId || '(empty)'}`)
      })
      clearCliReadinessCache()
      stopProcesses()
    },

    endRuns() {
      for (const { run } of runs.values()) run.end()
    },
  }
}

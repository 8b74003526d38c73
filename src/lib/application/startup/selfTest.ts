/** The switches of the built-in self-tests: all that an ordinary start knows of them. The rest is in lib/selfTests/. */

/** `TARQUEN_<name>_SMOKE` switches one on. Where several are, this is their order. */
export const SELF_TESTS = [
  'VOICE',
  'RECEIPT_ACTION',
  'CONTEXT_ROUTER',
  'STOP_CONTROL',
  'AGENT_ACTIVITY',
  'BUSY_STATE',
  'COMPOSER_FOCUS',
  'REFRESH_INTERRUPTED',
  'VOICE_RESUMABLE_RECEIPT',
  'VOICE_LAYOUT',
  'VOICE_SETTINGS',
  'TASTE_VALIDATOR',
  'SECTION_LOADING',
  'TASK_REF_POPULATED',
  'TASK_REVIEW_CAPABILITY',
  'THREAD_HISTORY',
  'LOCAL_CLAUDE_RESUME',
  'WORKING_DIRECTORY',
  'TEAM_HUB_COMMAND',
  'TEAM_HUB_REAL_SURFACE',
  'LIFE_APPS_REAL_SURFACE',
  'NUVRO2_DESKTOP_CONTRACT',
  'NUVRO2_DESKTOP_UI_CONTRACT',
  'KEYCHAIN_GUARD',
] as const

export type SelfTestName = (typeof SELF_TESTS)[number]

export const isSelfTestOn = (env: NodeJS.ProcessEnv, name: SelfTestName | 'UPDATE'): boolean =>
  env[`TARQUEN_${name}_SMOKE`] === '1'

/** Any variable that looks like a switch counts here, also one of a test that the application doesn't know. */
export const isSmokeEnv = (env = process.env): boolean =>
  Object.keys(env).some(name => /^TARQUEN_[A-Z0-9_]*SMOKE$/.test(name) && env[name] === '1')

export interface SelfTest {
  on: boolean
  /** The app-data folder that the self-test brings; empty when it brings none. */
  userDataDir: string
}

export function detectSelfTest(env: NodeJS.ProcessEnv): SelfTest {
  const on =
    SELF_TESTS.some(name => isSelfTestOn(env, name)) ||
    (isSelfTestOn(env, 'UPDATE') && env.NODE_ENV === 'test')
  const folders = on ? ['UPDATE', ...SELF_TESTS].map(name => env[`TARQUEN_${name}_SMOKE_USER_DATA`]) : []
  return { on, userDataDir: folders.find(folder => folder?.trim()) ?? '' }
}

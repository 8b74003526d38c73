/** A built-in self-test is switched on by a variable of its own that is exactly "1". */
const SWITCH = /^TARQUEN_[A-Z0-9_]*SMOKE$/

export interface SelfTest {
  on: boolean
  /** The app-data folder that the self-test brings; empty when it brings none. */
  userDataDir: string
}

export function detectSelfTest(env: NodeJS.ProcessEnv): SelfTest {
  const on = Object.keys(env).some(
    name => SWITCH.test(name) && env[name] === '1' && (name !== UPDATE_TEST || env.NODE_ENV === 'test'),
  )
  if (!on) return { on, userDataDir: '' }
  const folders = Object.keys(env)
    .filter(name => name.endsWith('_SMOKE_USER_DATA') && env[name]?.trim())
    .sort((a, b) => Number(b.startsWith(UPDATE_TEST)) - Number(a.startsWith(UPDATE_TEST)))
  return { on, userDataDir: (folders[0] && env[folders[0]]) || '' }
}

const UPDATE_TEST = 'TARQUEN_UPDATE_SMOKE'

/** The tool listens on every address that it finds. This add-on is loaded first, and lets it find only loopback. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import type { NuvroCliLaunch } from '../../productCli/cliLaunch'

const LOOPBACK_ONLY = `const os = require('node:os')
const all = os.networkInterfaces
os.networkInterfaces = () =>
  Object.fromEntries(
    Object.entries(all())
      .map(([name, addresses]) => [name, addresses.filter(address => address.internal)])
      .filter(([, addresses]) => addresses.length > 0),
  )
require('node:module').syncBuiltinESMExports()
// Keeps the add-on out of the agents that the orb starts.
delete process.env.NODE_OPTIONS
`

/** Writes a real file, which an outside runtime can load. Returns its path. */
export async function writeLoopbackShim(stateDir: string): Promise<string> {
  const file = join(stateDir, 'loopback-only.cjs')
  await mkdir(stateDir, { recursive: true, mode: 0o700 })
  await writeFileAtomic(file, LOOPBACK_ONLY, { mode: 0o600, replaceLink: true })
  return file
}

export const orbServerEnv = (env: NodeJS.ProcessEnv, shim: string): NodeJS.ProcessEnv => ({
  ...env,
  NODE_OPTIONS: `--require "${shim.replace(/["\\]/g, '\\$&')}"`,
})

/** The application's own runtime may ignore `NODE_OPTIONS`, so a script also gets the add-on as an argument. */
export const orbServerArgs = ({ args }: NuvroCliLaunch, bin: string, shim: string): string[] =>
  args[0] === bin && /\.[cm]?js$/i.test(bin) ? ['--require', shim, ...args] : args

/** `run-background-cli <command> <arguments...>`: runs a command, with all that it starts, away from the person's desktop. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '../src/lib/base/errors'
import { OUTSIDE } from '../src/lib/memberRuns/isolation/codexRun'
import { openOutside } from '../src/lib/memberRuns/isolation/outside'
import { passThrough } from './lib/passThrough'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args, machine, appPath }) => {
  if (args.length === 0 || machine.platform !== 'darwin')
    throw new Error('Background CLI work requires a command and the macOS desktop isolation boundary.')

  const { DISPLAY: _x11, WAYLAND_DISPLAY: _wayland, [OUTSIDE]: _around, ...withoutDisplay } = process.env
  const env = { ...withoutDisplay, NUVRO_BACKGROUND_CLI_ONLY: '1', BROWSER: '/usr/bin/false' }
  const outside = await openOutside({ env, home: homedir(), appPath })
  const { status, signal } = await passThrough(
    [machine.program('/usr/bin/sandbox-exec'), '-f', join(appPath, 'scripts/lib/background-cli.sb'), ...args],
    { ...env, [OUTSIDE]: outside.path },
  )
    .catch(error => {
      throw new Error(`Background CLI isolation could not start: ${messageOf(error)}`)
    })
    .finally(outside.close)
  return status ?? (signal === 'SIGINT' ? 130 : 1)
})

/** `run-background-cli <command> <arguments...>`: runs a command, with all that it starts, away from the person's desktop. */
import { join } from 'node:path'
import { messageOf } from '../src/lib/base/errors'
import { passThrough } from './lib/passThrough'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args, machine, appPath }) => {
  if (args.length === 0 || machine.platform !== 'darwin')
    throw new Error('Background CLI work requires a command and the macOS desktop isolation boundary.')

  const { DISPLAY: _x11, WAYLAND_DISPLAY: _wayland, ...withoutDisplay } = process.env
  const { status, signal } = await passThrough(
    [machine.program('/usr/bin/sandbox-exec'), '-f', join(appPath, 'scripts/lib/background-cli.sb'), ...args],
    { ...withoutDisplay, NUVRO_BACKGROUND_CLI_ONLY: '1', BROWSER: '/usr/bin/false' },
  ).catch(error => {
    throw new Error(`Background CLI isolation could not start: ${messageOf(error)}`)
  })
  return status ?? (signal === 'SIGINT' ? 130 : 1)
})

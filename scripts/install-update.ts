/**
 * `install-update [--relaunch-in <folder>] -- <application folder> [its arguments]`: the application starts this as it
 * ends. Once its input has closed, and so the application is gone, it puts the unpacked update in that folder's place.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { text } from 'node:stream/consumers'
import { swapInUpdate } from '../src/lib/updates/client/installer'
import { mainScriptOf, stagingFor } from '../src/lib/updates/client/staging'
import { runScript } from './lib/runScript'

runScript(
  { allowPositionals: true, options: { 'relaunch-in': { type: 'string' } } },
  async ({ values: { 'relaunch-in': cwd }, positionals: [appPath, ...args] }) => {
    if (!appPath) throw new Error('Usage: install-update [--relaunch-in <folder>] -- <application folder>')
    const staging = stagingFor(appPath)
    await text(process.stdin)
    try {
      await swapInUpdate(appPath)
    } finally {
      // After a failure the old version starts again, and this file would send it away.
      await rm(staging.installerPid, { force: true }).catch(console.error)
      if (cwd)
        spawn(process.execPath, [mainScriptOf(appPath), ...args], {
          cwd: existsSync(cwd) ? cwd : homedir(),
          detached: true,
          stdio: 'ignore',
        })
    }
    await rm(staging.folder, { recursive: true, force: true })
    return 0
  },
)

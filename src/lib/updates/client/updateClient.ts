/**
 * Finds a newer release, downloads it and has it unpacked beside the application. The installer that swaps the two
 * folders is a process of its own, which begins where this one ends (scripts/install-update.ts).
 */
import { spawn } from 'node:child_process'
import { accessSync, openSync, writeFileSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import isNewer from 'semver/functions/gt'
import { MINUTE_MS } from '../../base/durations'
import type { ScriptLauncher } from '../../base/process/scriptLauncher'
import { downloadRelease, fetchRelease, type Progress, type Release, readChannel } from './feed'
import { mainScriptOf, stagingFor } from './staging'

const UNPACK_TIMEOUT_MS = 10 * MINUTE_MS

export interface UpdateListener {
  checking(): void
  upToDate(): void
  available(version: string): void
  progress(progress: Progress): void
  downloaded(version: string): void
  /** The download or the unpacking. Nothing of either is left. */
  failed(error: unknown): void
}

export interface UpdateClient {
  /** Settles once the feed has answered. A download goes on behind it. */
  check(): Promise<void>
  isInstallerReady(): boolean
  /** Throws when what was unpacked has gone since. */
  confirmInstallable(): void
  /** For the last moment of the process. Does nothing unless an update is ready. */
  installAfterExit(how: { relaunch: boolean }): void
}

export interface UpdateClientNeeds {
  appPath: string
  currentVersion: string
  feedUrl: string
  scripts: Pick<ScriptLauncher, 'captureScript' | 'scriptCommand'>
  /** How this launch was started, and so the next one is. */
  launch: { args: string[]; env: NodeJS.ProcessEnv; cwd: string }
  /** Where the installer says what went wrong. */
  installerLog: string
  listener: UpdateListener
}

export function createUpdateClient(needs: UpdateClientNeeds): UpdateClient {
  const { appPath, currentVersion, feedUrl, scripts, launch, listener } = needs
  const channel = readChannel(appPath)
  const staging = stagingFor(appPath)
  const clearStaging = () => rm(staging.folder, { recursive: true, force: true })
  let stage: 'none' | 'preparing' | 'ready' = 'none'

  async function prepare(release: Release) {
    stage = 'preparing'
    try {
      await clearStaging()
      await mkdir(staging.folder, { mode: 0o700 })
      await downloadRelease(feedUrl, release, staging.download, listener.progress)
      listener.downloaded(release.version)
      const unpacked = await scripts.captureScript('unpack-update', [appPath, release.version], {
        timeoutMs: UNPACK_TIMEOUT_MS,
      })
      if (!unpacked.ok)
        throw new Error(`The update could not be prepared. ${unpacked.error || unpacked.stderr}`.trim())
      stage = 'ready'
    } catch (error) {
      // The next download begins with the same.
      await clearStaging().catch(() => {})
      stage = 'none'
      listener.failed(error)
    }
  }

  return {
    async check() {
      if (stage !== 'none') return
      listener.checking()
      const release = await fetchRelease(feedUrl, channel)
      if (!isNewer(release.version, currentVersion)) return listener.upToDate()
      listener.available(release.version)
      void prepare(release)
    },

    isInstallerReady: () => stage === 'ready',
    confirmInstallable: () => accessSync(mainScriptOf(staging.next)),

    installAfterExit({ relaunch }) {
      if (stage !== 'ready') return
      const comeBack = relaunch ? ['--relaunch-in', launch.cwd] : []
      const script = scripts.scriptCommand(
        'install-update',
        [...comeBack, '--', appPath, ...launch.args],
        launch.env,
      )
      const { pid } = spawn(script.command, script.args, {
        cwd: dirname(appPath),
        env: script.env,
        detached: true,
        // Its input ends when we have.
        stdio: ['pipe', 'ignore', openLog(needs.installerLog)],
      })
      try {
        writeFileSync(staging.installerPid, String(pid))
      } catch {
        // Then a launch during the swap isn't sent away.
      }
    },
  }
}

/** A full disk must not keep the application from coming back. */
function openLog(file: string): number | 'ignore' {
  try {
    return openSync(file, 'w')
  } catch {
    return 'ignore'
  }
}

/**
 * Finds a newer release, downloads it and has it unpacked beside the application. A separate process swaps the two
 * folders after this one has ended (scripts/install-update.ts).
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
  /** Downloading or unpacking has failed, and its files were deleted. */
  failed(error: unknown): void
}

export interface UpdateClient {
  /** Settles once the feed has answered. A download continues in the background. */
  check(): Promise<void>
  isInstallerReady(): boolean
  /** Throws if the unpacked update is gone. */
  confirmInstallable(): void
  /** Called at the very end of the process. Does nothing unless an update is ready. */
  installAfterExit(how: { relaunch: boolean }): void
}

export interface UpdateClientNeeds {
  appPath: string
  currentVersion: string
  feedUrl: string
  scripts: Pick<ScriptLauncher, 'captureScript' | 'scriptCommand'>
  /** How this launch was started, to start the next one in the same way. */
  launch: { args: string[]; env: NodeJS.ProcessEnv; cwd: string }
  /** The file to which the installer writes errors. */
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
      // The next download starts with the same clean-up.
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
        // The installer's input closes when this process has ended.
        stdio: ['pipe', 'ignore', openLog(needs.installerLog)],
      })
      try {
        writeFileSync(staging.installerPid, String(pid))
      } catch {
        // If this fails, a launch during the swap isn't sent away.
      }
    },
  }
}

/** A full disk must not prevent the restart. */
function openLog(file: string): number | 'ignore' {
  try {
    return openSync(file, 'w')
  } catch {
    return 'ignore'
  }
}

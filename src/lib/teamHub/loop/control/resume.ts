/** Brings back a loop that the person left on: when the application starts, and whenever it is found dead later. */
import { shouldDeferLoopResume } from '../../../application/startup/resumeGate'
import { hasText } from '../../../base/json/fields'
import type { LogTelemetry } from '../../../telemetry/logTelemetry'
import type { createLoopState } from '../../loopState'
import { readTeamHubLoopControl } from './pauseSwitch'

const WATCHDOG_EVERY_MS = 600_000

export interface LoopResumeNeeds {
  loopState: ReturnType<typeof createLoopState>
  resumeDurationRun: (root: string) => Promise<void>
  safeProjectPathAsync: (path: string) => Promise<string | null>
  readFilePermissionMomentState: () => Promise<unknown>
  protectedProjectFolderForPath: (path: string) => string | null
  logTelemetry: LogTelemetry
}

export function createLoopResume(needs: LoopResumeNeeds) {
  const { loopState, safeProjectPathAsync, protectedProjectFolderForPath } = needs
  let deferredLoopResumeFolder: string | null = null

  /** The project whose loop may come back now. Its folder isn't touched before the gate has allowed it. */
  async function projectLeftOn(): Promise<string | null> {
    const flag = await loopState.readTarquenLoopState()
    if (flag?.on !== true || !hasText(flag.projectPath)) return null
    const { projectPath, execute } = flag
    if (!execute) {
      await loopState.clearTarquenLoopState({ reason: 'not-execute' })
      return null
    }
    const permissionMomentState = await needs.readFilePermissionMomentState().catch(() => null)
    if (!shouldDeferLoopResume({ projectPath, permissionMomentState, protectedProjectFolderForPath }).defer)
      return safeProjectPathAsync(projectPath)
    deferredLoopResumeFolder = projectPath
    needs.logTelemetry('loop_resume_deferred', { reason: 'protected_folder_unseen_permission' })
    return null
  }

  async function resumeTarquenLoopIfLeftOn(): Promise<void> {
    const root = await projectLeftOn()
    if (root) await needs.resumeDurationRun(root)
  }

  async function watchTarquenLoop(): Promise<void> {
    const root = !deferredLoopResumeFolder && (await projectLeftOn())
    if (root && !(await readTeamHubLoopControl(root)).paused) await needs.resumeDurationRun(root)
  }

  return {
    watchTarquenLoop,

    /** `attempted` settles after the first try, even a failed one. */
    start() {
      const watchdog = setInterval(() => watchTarquenLoop().catch(tryAgainLater), WATCHDOG_EVERY_MS).unref()
      return {
        attempted: resumeTarquenLoopIfLeftOn().catch(tryAgainLater),
        stop: () => clearInterval(watchdog),
      }
    },

    /** The folder that waits until the person was told about file access. Taking it lets the watchdog try again. */
    takeDeferredFolder(): string | null {
      const folder = deferredLoopResumeFolder
      deferredLoopResumeFolder = null
      return folder
    },
  }
}

/** The flag is still on, so the watchdog comes back to it. */
const tryAgainLater = () => {}

/** What the application does with a project's loop, with real scripts. */
import { onTestFinished, vi } from 'vitest'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createScriptLauncher } from '../../src/lib/base/process/scriptLauncher'
import { createBoundedRuns } from '../../src/lib/teamHub/loop/control/boundedRuns'
import { createDurationRuns } from '../../src/lib/teamHub/loop/control/durationRuns'
import { createLoopFiles } from '../../src/lib/teamHub/loop/control/loopFiles'
import { createPauseSwitch } from '../../src/lib/teamHub/loop/control/pauseSwitch'
import { createLoopState } from '../../src/lib/teamHub/loopState'
import { teamLoopAtWork } from './teamLoopAtWork'

export function loopControlAtWork({ isSelfTest = false, env = {} } = {}) {
  const loop = teamLoopAtWork(env)
  const { home, appPath } = loop
  const agentPathEnv = () => loop.env
  const runProcessCapture = createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async () => appPath })
  const scripts = createScriptLauncher({ appPath, agentPathEnv, runProcessCapture })
  const queue = createFileQueue()
  const files = createLoopFiles(queue)
  const loopState = createLoopState({ home, ...queue })
  const isTrusted = vi.fn(async () => true)
  const folderTrust = { mayStartTeam: isTrusted, mayTeamWork: isTrusted, trustForTeam: isTrusted }
  const actedIn = new Set<string>()
  const whoIsIn = vi.fn(async () => 'ann')
  const needs = { appPath, scripts, agentPathEnv, files, loopState, isSelfTest, folderTrust, actedIn }

  /** What one launch of the application holds. */
  function launch() {
    const runs = createDurationRuns({ ...needs, whoIsIn })
    onTestFinished(async () => {
      runs.end()
      // The end of a run is written into the folder, so wait for it.
      while ((await runs.readTeamHubDurationStatus(loop.projectPath)).running && !isSelfTest);
    })
    return runs
  }

  const durationRuns = launch()
  return {
    ...loop,
    files,
    loopState,
    isTrusted,
    whoIsIn,
    launch,
    durationRuns,
    boundedRuns: createBoundedRuns(needs),
    pauseSwitch: createPauseSwitch(files, durationRuns.letComeBack),
  }
}

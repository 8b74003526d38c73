import { homedir } from 'node:os'
import { tarquenDir } from '../../src/lib/application/dataFolder'
import { readSettings } from '../../src/lib/application/settings'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createPainFinder, type PainFinder } from '../../src/lib/pains/finder/painFinder'
import { createCodeHost } from '../../src/lib/pains/handoff/codeHost'
import { createPainHandoff } from '../../src/lib/pains/handoff/painHandoff'
import { createTaskTool } from '../../src/lib/pains/handoff/taskTool'
import { createCliRuns } from '../../src/lib/productCli/cliRuns'
import { loadMacSleepWindows } from '../../src/lib/telemetry/stalls/sleepGap'
import type { ScriptContext } from './runScript'

/** The pain finder over this person's logs, as a shell has it: it knows no team, so it files and merges nothing. */
export function readingPainFinder({ machine }: ScriptContext): PainFinder {
  const dataFolder = tarquenDir(homedir())
  const { personName, agentCommitEmail } = readSettings(process.env)
  const agentPathEnv = () => process.env
  const runProcessCapture = createProcessCapture({
    agentPathEnv,
    defaultSpawnCwdAsync: async () => process.cwd(),
  })
  const { spawnNuvroCliAsync } = createCliRuns({
    agentPathEnv,
    nuvroCliBin: () => 'nuvro',
    nuvroCliLaunch: (command, args) => ({ command, args, env: {} }),
    enterFolder: async () => ({}),
  })
  return createPainFinder({
    dataFolder,
    personName,
    loadSleepWindows: () => loadMacSleepWindows({ machine, runProcessCapture }),
    handoff: createPainHandoff({
      dataFolder,
      resolveTeamRoot: async () => null,
      tasks: createTaskTool(spawnNuvroCliAsync),
      codeHost: createCodeHost(runProcessCapture),
      agentCommitEmail,
    }),
  })
}

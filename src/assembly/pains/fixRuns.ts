/** Problems that a person flags in a chat. Only the runtime lives here; the work is done by a script. */
import { isAbsolute, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fixRunsFeature } from '../../features/pains/fixRuns'
import { createExecutableSearch } from '../../lib/base/process/findExecutable'
import { cliRootOf } from '../../lib/pains/fixRuns/cliRoot'
import { createNativeProblemLoopRuntime } from '../../lib/pains/fixRuns/runtime/nativeProblemLoopRuntime'
import type { Areas } from '..'

/** What a quit leaves undone after this, the next start puts right. */
const QUIT_WAIT_MS = 2000

export function assembleFixRuns(areas: Areas): void {
  const { account, application, chat, productCli, projects, security, windows } = areas
  const { appPath, dataFolder, env, isPackaged } = areas.launch
  const { bridge } = security

  const runtime = createNativeProblemLoopRuntime({
    stateDir: join(dataFolder, 'problem-loops'),
    workerPath: application.scripts.scriptPath('native-problem-loop'),
    env: { ...application.agentPathEnv(), ELECTRON_RUN_AS_NODE: '1' },
    emit: run => bridge.push(windows.pages(), 'onProblemLoopEvent', run),
  })
  application.closeBeforeQuit.push(() => Promise.race([runtime.shutdown(), pause(QUIT_WAIT_MS)]))

  fixRunsFeature({
    bridge,
    isTrustedSender: security.isTrustedSender,
    runtime,
    isInternalBuild: async () => Boolean((await account.getConfigPayloadAsync()).internalBuild),
    desktopSourceRoot: isPackaged ? (env.TARQUEN_DESKTOP_SOURCE_ROOT?.trim() ?? '') : appPath,
    async findCliRoot() {
      const tool = productCli.nuvroCli.nuvroCliBin()
      const program = isAbsolute(tool) ? tool : await createExecutableSearch(application.agentPathEnv)(tool)
      if (!program) throw new Error('A fix needs the Nuvro CLI. Install it first.')
      return cliRootOf(program)
    },
    safeProjectPathAsync: projects.safeProjectPathAsync,
    assertEditor: chat.ownership.assertEditor,
    activeTabOf({ sender }) {
      const browser = windows.appBrowserWindows.peek(sender)?.getState()
      return browser?.tabs.find(({ id }) => id === browser.activeTabId)
    },
    catalogRoot: areas.apps.catalogRoot,
    localCatalog: areas.apps.localCatalog,
  })
}

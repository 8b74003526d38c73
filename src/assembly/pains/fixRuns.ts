/** Problems that a person reports in a chat. Only the runtime is here; a script does the work. */
import { isAbsolute, join } from 'node:path'
import { fixRunsFeature } from '../../features/pains/fixRuns'
import { createExecutableSearch } from '../../lib/base/process/findExecutable'
import { cliRootOf } from '../../lib/pains/fixRuns/cliRoot'
import { createNativeProblemLoopRuntime } from '../../lib/pains/fixRuns/runtime/nativeProblemLoopRuntime'
import type { Areas } from '..'

export function assembleFixRuns(areas: Areas): void {
  const { account, application, chat, productCli, projects, security, windows } = areas
  const { appPath, dataFolder, env, isPackaged } = areas.launch
  const { bridge } = security

  // The demo pretends a Mac for the workers alone.
  const { TARQUEN_FAKE_FIX_MACHINE: pretended } = env
  const runtime = createNativeProblemLoopRuntime({
    stateDir: join(dataFolder, 'problem-loops'),
    workerPath: application.scripts.scriptPath('native-problem-loop'),
    env: {
      ...application.agentPathEnv(),
      ELECTRON_RUN_AS_NODE: '1',
      ...(pretended && { TARQUEN_FAKE_MACHINE: pretended }),
    },
    emit: run => bridge.push(windows.pages(), 'onProblemLoopEvent', run),
  })
  // A quit doesn't wait for it. The workers end with us, and the next start blocks a run whose stop wasn't saved.
  application.runningWork.enter('fixRuns', { end: runtime.shutdown })

  fixRunsFeature({
    bridge,
    isTrustedSender: security.isTrustedSender,
    runtime,
    isInternalBuild: async () =>
      Boolean((await account.getConfigPayloadAsync({ includeCli: false })).internalBuild),
    desktopSourceRoot: isPackaged ? (env.TARQUEN_DESKTOP_SOURCE_ROOT?.trim() ?? '') : appPath,
    async findCliRoot() {
      const tool = productCli.nuvroCli.nuvroCliBin()
      const program = isAbsolute(tool) ? tool : await createExecutableSearch(application.agentPathEnv)(tool)
      if (!program) throw new Error('A fix needs the Nuvro CLI. Install it first.')
      return cliRootOf(program)
    },
    safeProjectPathAsync: projects.safeProjectPathAsync,
    mayTeamWork: security.folderTrust.mayTeamWork,
    assertEditor: chat.ownership.assertEditor,
    activeTabOf({ sender }) {
      const browser = windows.appBrowserWindows.peek(sender)?.getState()
      return browser?.tabs.find(({ id }) => id === browser.activeTabId)
    },
    catalogRoot: areas.apps.catalogRoot,
    localCatalog: areas.apps.localCatalog,
  })
}

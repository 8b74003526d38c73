import type { MainBridge } from '../../../bridge/main'
import type { Git } from '../../lib/base/process/git'
import { buildLocalContextPack } from '../../lib/chat/contextPack/contextPack'

export interface ContextPackNeeds {
  bridge: MainBridge
  enabled: boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  runGit: Git['runGit']
}

export function contextPackFeature({
  bridge,
  enabled,
  safeProjectPathAsync,
  runGit,
}: ContextPackNeeds): void {
  bridge.handle('buildLocalContextPack', async ({ cwd, message }) =>
    buildLocalContextPack({ message, root: await safeProjectPathAsync(cwd), enabled, runGit }),
  )
}

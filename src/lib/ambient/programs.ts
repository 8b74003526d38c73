/** The outside programs that listening works with. */
import { join } from 'node:path'
import { firstExistingFileAsync } from '../base/process/findExecutable'
import type { RunProcessCapture } from '../base/process/runProcessCapture'
import { ASK_FOR_SIGN_IN, signInFrom } from '../engines/claude/claudeReadiness'
import { installedCandidates } from '../engines/findEngine'

/** The path isn't checked: a start without the script fails and says so. */
export async function nightListenerScriptPath(env: NodeJS.ProcessEnv, appPath: string): Promise<string> {
  const shipped = join(appPath, 'resources/night/night_listen.py')
  return (await firstExistingFileAsync([env.TARQUEN_NIGHT_LISTENER ?? ''])) || shipped
}

export interface LocalClaudeNeeds {
  home: string
  env: NodeJS.ProcessEnv
  findExecutableOnPathAsync(name: string): Promise<string>
  runProcessCapture: RunProcessCapture
  /** The environment of the default account. */
  claudeAccountEnv(): NodeJS.ProcessEnv
}

/**
 * Finds only a Claude that the person has installed and signed in to: neither one that we ship, nor the backend's
 * proxy.
 */
export function createLocalClaude(needs: LocalClaudeNeeds) {
  async function resolveAmbientLocalClaudeBin(): Promise<string> {
    const candidates = [needs.env.TARQUEN_CLAUDE_BIN ?? '', ...installedCandidates(needs.home, 'claude')]
    const found =
      (await firstExistingFileAsync(candidates)) || (await needs.findExecutableOnPathAsync('claude'))
    if (!found) throw new Error('Local Claude is not installed')
    return found
  }

  async function localAmbientClaudeReady(): Promise<boolean> {
    try {
      const options = { env: needs.claudeAccountEnv(), timeoutMs: 5000, forceKillAfterMs: 1000 }
      const run = await needs.runProcessCapture(
        await resolveAmbientLocalClaudeBin(),
        ASK_FOR_SIGN_IN,
        options,
      )
      return signInFrom(run).ok
    } catch {
      return false
    }
  }

  return { resolveAmbientLocalClaudeBin, localAmbientClaudeReady }
}

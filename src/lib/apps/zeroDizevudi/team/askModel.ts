/** One answer of the local Claude Code, which may read the campaign's folder. */
import { recordOf, trimmedTextOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import type { RunProcessCapture } from '../../../base/process/runProcessCapture'
import { ONE_RECORD } from '../../../engines/claude/claudeArguments'
import { OWN_SETTINGS_ONLY } from '../../../engines/claude/foreignFolder'
import type { EngineForOneRun } from '../../../engines/engines'

export type AskModel = (folder: string, prompt: string) => Promise<string>

export interface AskModelNeeds {
  claude: EngineForOneRun
  runProcessCapture: RunProcessCapture
}

export function createAskModel({ claude, runProcessCapture }: AskModelNeeds): AskModel {
  return async (cwd, prompt) => {
    const [command, env] = await Promise.all([claude.find(), claude.env()])
    const args = [
      ...['-p', prompt, '--model', 'claude-sonnet-5-5', ...ONE_RECORD],
      ...['--allowedTools', 'Read,Grep,Glob', '--max-budget-usd', '0.50'],
      ...OWN_SETTINGS_ONLY,
    ]
    const run = await runProcessCapture(command, args, { cwd, env, timeoutMs: 120_000, maxOutput: 120_000 })
    if (run.timedOut) throw new Error('That took too long. Try again.')
    const envelope = recordOf(jsonOf(run.stdout))
    if (envelope.is_error === true)
      throw new Error('Claude Code could not answer. Check that it is signed in.')
    const text = trimmedTextOf(envelope.result)
    if (!text) throw new Error(run.error || 'No answer came back.')
    return text
  }
}

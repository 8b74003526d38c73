/** One `nuvro member …` command that answers and ends. Its loops are started elsewhere. */
import { refuse } from '../base/answers'
import { messageOf } from '../base/errors'
import { type Fields, recordOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'
import type { RunProcessCapture } from '../base/process/runProcessCapture'
import type { NuvroCli } from '../productCli/nuvroCli'

export interface MemberCommandNeeds {
  nuvroCli: Pick<NuvroCli, 'launchIn'>
  runProcessCapture: RunProcessCapture
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
}

export type RunNuvroMemberCommand = (
  projectPath: string,
  args: string[],
  timeoutMs?: number,
) => Promise<Fields>

export function createMemberCommand(needs: MemberCommandNeeds): RunNuvroMemberCommand {
  const { nuvroCli, runProcessCapture, safeProjectPathAsync } = needs

  return async function runNuvroMemberCommand(projectPath, args, timeoutMs = 20_000) {
    const root = await safeProjectPathAsync(projectPath)
    if (!root) return refuse('invalid project')
    const launch = await nuvroCli.launchIn(root, ['member', ...args]).catch(messageOf)
    if (typeof launch === 'string') return refuse(launch)
    const { status, stdout, stderr, error } = await runProcessCapture(launch.command, launch.args, {
      cwd: root,
      env: { ...launch.env, NUVRO_SKIP_UPDATE_CHECK: '1' },
      timeoutMs,
      maxOutput: 200_000,
    })
    const output = stdout.trim()
    if (error || status !== 0)
      return refuse(error || stderr.trim() || output || `nuvro member exited ${status}`)
    const answer = jsonOf(output || '{}')
    return answer === undefined ? { ok: true, output } : { ok: true, ...recordOf(answer) }
  }
}

import type { LaneContext } from './session'

/** Runs an AppleScript. What was heard reaches it only as an argument, and never as an option. */
export async function runScript(
  { needs, children }: LaneContext,
  script: string,
  args: string[],
  timeoutMs: number,
): Promise<string> {
  const osascript = needs.machine.program('osascript')
  const answer = (await children.runCapture(osascript, ['-e', script, '--', ...args], { timeoutMs })).trim()
  if (answer.startsWith('error:')) throw new Error(answer)
  return answer
}

import { javaScriptArguments } from '../../base/process/runAppleScript'
import type { LaneContext } from './session'

/**
 * Runs the function `act` in JavaScript for Automation. Heard text reaches it only as an argument, never as an option.
 * Our browser may run under the same name as the person's, so scripts go to processes, and `personsOwn` has those that
 * aren't ours.
 */
export async function runScript(
  { needs, children }: LaneContext,
  act: string,
  args: string[],
  timeoutMs: number,
): Promise<string> {
  const script = `const systemEvents = Application('System Events')
const isOurs = pid => ${JSON.stringify(needs.ownProcessIds())}.includes(pid)
const personsOwn = name => systemEvents.applicationProcesses.whose({ name }).unixId()
  .filter(pid => !isOurs(pid)).map(pid => Application(pid))
${act}
function run(values) {
  try { return act(...values) } catch (error) { return 'error: ' + error.message }
}`
  const osascript = needs.machine.program('osascript')
  const answer = (
    await children.runCapture(osascript, javaScriptArguments(script, args), { timeoutMs })
  ).trim()
  if (answer.startsWith('error:')) throw new Error(answer)
  return answer
}

import { messageOf } from '../../base/errors'
import { textOf } from '../../base/json/fields'
import { readClaudeCapture, UNREADABLE_CAPTURE } from '../claudeCapture'
import chat from '../frame/chat.page.js?raw'
import { alsoFailed, type Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './localClaudeResume.page.js?raw'

/** Tests that a saved chat continues its saved session, and that the prompt starts with the person's words. */
export const runLocalClaudeResumeSmoke: Driver = async run => {
  await showChatList(run)
  const title = run.knob('THREAD_TITLE', 'Claude Resume Smoke')
  const prompt = run.knob('PROMPT', 'continue the saved Claude session')
  const page = await run.inPage(pageCode(chat, steps)('continueChat', title, prompt))
  try {
    const path = run.knob('CAPTURE_FILE')
    const { args = [], summary = null } = path ? await readClaudeCapture(path) : {}
    const after = (option: string) => (args.includes(option) ? args[args.indexOf(option) + 1] : undefined)
    const resumeArgOk = after('--resume') === run.knob('SESSION_ID')
    const promptArgOk = leadsWith(textOf(after('-p')), prompt)
    const result = { ...page, capture: summary, resumeArgOk, promptArgOk }
    return resumeArgOk && promptArgOk
      ? result
      : alsoFailed(result, `resume args missing expected session/prompt: ${JSON.stringify(args)}`)
  } catch (error) {
    return alsoFailed(page, UNREADABLE_CAPTURE + messageOf(error))
  }
}

/**
 * The window may add its rules for replies before the prompt, with a line below them. Only the lane's reminder may
 * follow.
 */
export const leadsWith = (argument: string, prompt: string): boolean =>
  [argument, argument.split('\n\n---\n\n').at(-1)!].some(
    words => words === prompt || words.startsWith(`${prompt}\n\n<system-reminder>`),
  )

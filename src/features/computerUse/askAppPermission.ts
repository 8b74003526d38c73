import type { dialog } from '../../../shell'
import { cutText } from '../../lib/base/text/plainText'
import type { ConsentAnswer, ConsentQuestion } from '../../lib/computerUse/apps/consent'

const ANSWER_WITHIN_MS = 60_000

const BUTTONS: Record<ConsentAnswer, string> = {
  once: 'Allow once',
  always: 'Always allow',
  deny: "Don't allow",
}

/** Enter, Escape and silence all say no. */
export async function askComputerUseAppPermission(
  showMessageBox: typeof dialog.showMessageBox,
  { name, requiresAlways }: ConsentQuestion,
  withdrawn: AbortSignal,
): Promise<ConsentAnswer> {
  const app = cutText((name || 'this app').replace(/[\r\n]+/g, ' '), 80)
  const answers: ConsentAnswer[] = requiresAlways ? ['always', 'deny'] : ['once', 'always', 'deny']
  const overdue = new AbortController()
  const timer = setTimeout(() => overdue.abort(), ANSWER_WITHIN_MS)
  const { response } = await showMessageBox({
    type: 'question',
    message: `Let Nuvro use ${app}?`,
    detail: requiresAlways
      ? `${app} can run commands on your Mac, so Nuvro only uses it if you always allow it. You can take this back in Settings > Computer use.`
      : `Nuvro will see ${app} and use the mouse and keyboard in it to finish your request. Press Esc or Stop at any time to take back control.`,
    buttons: answers.map(answer => BUTTONS[answer]),
    defaultId: answers.length - 1,
    cancelId: answers.length - 1,
    noLink: true,
    signal: AbortSignal.any([withdrawn, overdue.signal]),
  }).finally(() => clearTimeout(timer))
  return answers[response] ?? 'deny'
}

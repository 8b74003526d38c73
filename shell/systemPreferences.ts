/** Touch ID. A script asks the system, so the functions return promises. */
import { macScript, outputOf } from './command'
import { isHiddenCopy } from './hiddenCopy'

export const systemPreferences = {
  canPromptTouchID: async (): Promise<boolean> =>
    process.platform === 'darwin' && !isHiddenCopy() && saysYes(CAN_PROMPT).catch(() => false),

  /** Fails unless the person was recognised. The error's code is "unasked" if the question couldn't be asked at all. */
  async promptTouchID(reason: string): Promise<void> {
    const isConfirmed = await saysYes(PROMPT, reason).catch(error => {
      throw Object.assign(error, { code: 'unasked' })
    })
    if (!isConfirmed) throw new Error('Touch ID was not confirmed.')
  },
}

const saysYes = (script: string, ...values: string[]): Promise<boolean> =>
  outputOf(macScript(script, ...values)).then(output => output.trim() === 'true')

const CONTEXT = `
ObjC.import('LocalAuthentication')
const BIOMETRICS = 1
const context = $.LAContext.alloc.init`

const CAN_PROMPT = `${CONTEXT}
function run() {
  return Boolean(context.canEvaluatePolicyError(BIOMETRICS, null))
}`

const PROMPT = `${CONTEXT}
function run([reason]) {
  let answer
  context.evaluatePolicyLocalizedReasonReply(BIOMETRICS, reason, success => { answer = Boolean(success) })
  const until = Date.now() + 120000
  while (answer === undefined && Date.now() < until)
    $.NSRunLoop.currentRunLoop.runUntilDate($.NSDate.dateWithTimeIntervalSinceNow(0.05))
  return answer === true
}`

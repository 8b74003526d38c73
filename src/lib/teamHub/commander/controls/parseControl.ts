/** The small language that steers the team's loop. Every form is a whole line: anything more is a command for work. */
import type { SupervisorDecision } from '../supervisor/boundary'
import { commandForm } from '../text'

export interface SupervisorControl {
  decision: SupervisorDecision
  execute: boolean
  /** Lanes side by side. */
  limit: number
  /** Passes of the runner. */
  ticks: number
  minutes: number
  infinite?: true
}

const RUN = '(?:run|execute|start)'
const THE_LOOP = "(?:(?:the|our) )?(?:team['’]?s? )?loop"
const FEW = '(\\d+|one|two|three)'
const SPELLED: Record<string, number> = { one: 1, two: 2, three: 3, five: 5, ten: 10 }

const whole = (form: string) => new RegExp(`^(?:${form})(?: (?:please|now))?$`)
const run = (rest: string) => whole(`${RUN} (?:next )?(?:${rest})`)
const upTo = (most: number, count: string) => Math.min(most, Math.max(1, SPELLED[count] ?? Number(count)))

const FORMS: [RegExp, (word: string) => Partial<SupervisorControl>][] = [
  [
    whole('(?:please )?(next|wait|ask|stop)'),
    decision => ({ decision: decision as SupervisorDecision, execute: false }),
  ],
  [whole('(?:please )?stop (?:it|this|that|working)'), () => ({ decision: 'stop', execute: false })],
  [
    run('for (\\d+|one|two|three|five|ten) ?(?:m|mins?|minutes?)'),
    count => ({ ticks: 0, minutes: upTo(60, count) }),
  ],
  // It runs an hour at most.
  [run('for (?:an?|\\d+|one|two|three|five|ten) hours?'), () => ({ ticks: 0, minutes: 60 })],
  [
    run('forever|infinitely|non-?stop|for infinity|until (?:i )?(?:say |tell you to )?stop'),
    () => ({ ticks: 0, infinite: true }),
  ],
  [whole(`start ${THE_LOOP}`), () => ({ ticks: 0, infinite: true })],
  [
    run(`${FEW} (?:(?:parallel|independent) )?(?:lanes?|children|workers)(?: (?:in )?parallel)?`),
    count => ({ limit: upTo(3, count) }),
  ],
  [run(`${FEW} (?:parallel|independent) goals?`), count => ({ limit: upTo(3, count) })],
  [run(`${FEW} (?:goal|heartbeat|tick)s?`), count => ({ ticks: upTo(3, count) })],
  [whole(`(?:${RUN} next(?: ${RUN})?|next ${RUN})(?: (?:one|1))?(?: (?:lane|goal|heartbeat))?`), () => ({})],
  [whole(`${RUN} (?:${THE_LOOP} ?)?(?:once)?`), () => ({})],
]

export function parseSupervisorControlCommand(text: string): SupervisorControl | undefined {
  const line = commandForm(text)
  for (const [form, read] of FORMS) {
    const found = form.exec(line)
    if (found) return { decision: 'next', execute: true, limit: 1, ticks: 1, minutes: 0, ...read(found[1]!) }
  }
}

const TARGET = '(?:always[- ]?on|launchagent|loop)'
const APPROVE = '(?:approved?|confirm(?:ed)?)'
const CLEANUP = 'clean ?up'

const isLine = (...forms: string[]) => {
  const form = new RegExp(`^(?:${forms.join('|')})$`)
  return (text: string): boolean => form.test(commandForm(text))
}

const plainly = (verbs: string) => `(?:please )?(?:${verbs}) ${THE_LOOP}(?: please| now)?`

const approvalOf = (step: string) =>
  isLine(`${APPROVE} ${TARGET} ${step}`, `(?:${TARGET} ${step}|${step} ${TARGET}) (?:approved|confirmed|now)`)

export const isAlwaysOnInstallApproval = approvalOf('install')
export const isAlwaysOnLoadApproval = approvalOf('load')
export const isAlwaysOnUnloadApproval = approvalOf('(?:unload|stop|cancel)')
export const isAlwaysOnCleanupApproval = isLine(
  `${APPROVE} (?:${TARGET}|stale workers?) ${CLEANUP}`,
  `${APPROVE} ${CLEANUP} ${TARGET}`,
)
export const isAlwaysOnStatusCommand = isLine('(?:always[- ]?on|launchagent) status')
export const isDurationStatusCommand = isLine('duration status', `${THE_LOOP} status|is ${THE_LOOP} running`)
export const isDurationStopCommand = isLine('duration stop', 'stop duration', plainly('stop|end'))
export const isLoopPauseCommand = isLine(plainly('pause'))
export const isLoopResumeCommand = isLine(plainly('resume|unpause|continue'))

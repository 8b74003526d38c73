/** The questions before somebody works without the person: who will do what, for how long, and on whose account. */
import type { AutonomyPolicyScope } from '../../types/confirmations'
import { capitalizeLabel } from '../base/text/capitalizeLabel'
import { oneLine } from '../base/text/plainText'
import type { Question } from './allowOnce'

/** The teammate that a question is about. */
export interface Worker {
  name: string
  /** The one that it works with; absent when none is chosen. */
  engine?: string | null
}

interface Asked {
  who: string
  /** Ends in a full stop. */
  uses: string
  everyMinutes?: number
}

const QUESTIONS: Record<AutonomyPolicyScope, (asked: Asked) => [message: string, ...detail: string[]]> = {
  'member-loop-run': ({ who, uses, everyMinutes }) => [
    `Let ${who} work without you${often(everyMinutes)}?`,
    `This goes on until you stop it.`,
    uses,
  ],
  'member-operate': ({ who, uses }) => [`Let ${who} do the next piece of work now?`, uses],
  'mission-run': ({ uses }) => [
    'Start this mission?',
    'The team works on it without you until it is done or you stop it.',
    uses,
  ],
  'team-hub-loop-execute': ({ uses }) => [
    'Let the team work without you?',
    'It takes on the tasks that are ready, until it is done or you stop it.',
    uses,
  ],
  'team-hub-launch-agent-install': () => [
    'Prepare the team to work while Nuvro is closed?',
    'This adds a timer to your Mac. It does nothing until you start it.',
  ],
  'team-hub-launch-agent-load': ({ uses }) => [
    'Let the team work while Nuvro is closed?',
    'A timer of your Mac wakes it again and again until you stop that.',
    uses,
  ],
  'team-hub-launch-agent-unload': () => [
    'Stop the team’s work while Nuvro is closed?',
    'You can start it again at any time.',
  ],
  'team-hub-launch-agent-cleanup': () => [
    'Remove the timers of teammates who no longer need them?',
    'Nobody’s work ends with that.',
  ],
  'voice-orchestration-execute': ({ uses }) => [
    'Let the team do what you just said?',
    'It works on this project’s tasks without you.',
    uses,
  ],
}

export function autonomyQuestion(
  scope: AutonomyPolicyScope,
  { worker, everyMinutes }: { worker?: Worker; everyMinutes?: number } = {},
): Question {
  const engine = worker?.engine
  const uses = engine
    ? `This uses your ${capitalizeLabel(engine)} account.`
    : 'This uses the accounts of your engines.'
  const [message, ...detail] = QUESTIONS[scope]({ who: worker?.name || 'this teammate', uses, everyMinutes })
  return { message, detail: detail.join(' ') }
}

/** A spoken action, whose kind is a name such as "open_app". What was heard may differ from what was said. */
export const spokenActionQuestion = (kind: string, heard: string): Question => ({
  message: 'Do what you just said?',
  detail: [
    heard && `“${oneLine(heard, 300)}”`,
    `Nuvro understood: “${kind.replace(/browser_(named_)?/, '').replace(/[_:-]+/g, ' ')}”. It does that once, on this computer.`,
  ]
    .filter(Boolean)
    .join('\n\n'),
})

function often(minutes = 0): string {
  if (minutes <= 0) return ''
  if (minutes % 60 > 0) return minutes === 1 ? ' every minute' : ` every ${minutes} minutes`
  return minutes === 60 ? ' every hour' : ` every ${minutes / 60} hours`
}

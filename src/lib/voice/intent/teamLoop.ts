/** Watching and steering the team's loop. */

import { numberAt } from './grammar/numbers'
import { type Heard, lookUp, parser } from './grammar/parser'
import { firstMention, mentions } from './grammar/phrase'
import { chatWork, destructive, outbound, partOf, paying, sensitive, shell, words } from './grammar/refusals'

const steered = 'orchestrator|team hub [loop]|commander|autonomous loop'
const loop = `(${steered}|always-?on loop)`
const context = `[the] [current] (${loop}|orchestration) (context|status|state|summary)`
const preview = 'check|preview|dry~run|what would|show me'
const lanes = 'COUNT [parallel] lanes?'
const goals = 'COUNT (goals?|heartbeats?|ticks?)'

const setUp = words('install|load|unload|cleanup')
const beyondTheLoop = [...destructive, ...outbound, ...paying, ...sensitive, 'deploy', 'publish']
const neverSteers = [
  ...chatWork,
  partOf(`${steered}|heartbeat|next (lane|goal)`),
  "commander's|orchestrator's|(commander|orchestrator) to",
  '(goals|ticks?|lanes?|heartbeats?) (past|of|for|in|with|at)',
  'step (in|of|on) (the|our|my|this)',
  ...beyondTheLoop,
  ...setUp,
  'always-?on',
]
/** "Show me the team hub" asks for the view. */
const neverRuns = [...neverSteers, 'pause', 'resume', 'stop', '^show me [the|my] (team hub|commander) DONE']
const timed = ['duration', 'for DIGITS (minutes?|hours?)']

export const teamLoopParsers = [
  parser('copy_orchestration_context', {
    says: [`copy ${context}`, `put ${context} CLIP`],
    refuses: [...chatWork, ...shell, ...setUp, 'delete|remove|approve|start|stop|pause|resume'],
  }),
  parser('orchestration_always_on_status', {
    needs: [
      'always-?on|launch~agent',
      'orchestrator|orchestration|team hub|loop|commander|launch~agent',
      'status|state|health|installed|loaded|running|active|setup',
    ],
    refuses: [...chatWork, ...setUp, 'approve|start|run|enable|disable|remove|delete'],
  }),
  parser('orchestration_run_duration', {
    needs: [steered, 'TIMED'],
    refuses: neverRuns,
    fields: {
      execute: executes('run|execute|start|kick|continue'),
      minutes: minutesOf,
      limit: () => 1,
      intervalMinutes: () => 1,
    },
  }),
  parser('orchestration_duration_control', {
    needs: ['timed|duration|TIMED', `${steered}|loop`],
    refuses: [...neverSteers, 'pause', 'resume'],
    fields: { action: lookUp({ status: 'status|state|running|active', stop: 'stop|cancel|end' }) },
  }),
  parser('orchestration_status', {
    says: [
      `WHATS [the] ${loop} (doing|status|state)`,
      `${loop} (status|state|health)`,
      'is [the] (orchestrator|team hub [loop]|autonomous loop|always-?on loop) (running|paused|stuck|active)',
    ],
    refuses: [...chatWork, ...setUp, 'run|execute|delete|remove|approve|send|share'],
  }),
  parser('orchestration_run_goal_budget', {
    needs: [goals],
    refuses: [...neverRuns, ...timed, 'lanes?'],
    fields: {
      execute: executes('run|execute|start|kick|advance|continue'),
      ticks: ({ sentence }) => numberAt(sentence, goals) || null,
      limit: () => 1,
      intervalMinutes: () => 0,
    },
  }),
  parser('orchestration_control', {
    needs: [`${steered}|heartbeat`],
    refuses: [...neverSteers, ...timed],
    fields: { action: lookUp({ resume: 'resume|unpause', pause: 'pause|stop|hold|brake' }) },
  }),
  parser('orchestration_run_once', {
    needs: [
      // "Run the next step" is meant for the engine in the chat.
      `${lanes}|${steered}|heartbeat|next (lane|goal)`,
      `${preview}|next|once|heartbeat|lanes?|step|goal|orchestrator|team hub`,
    ],
    refuses: [...neverRuns, ...timed],
    fields: {
      execute: executes('run|execute|kick|advance|continue'),
      limit: ({ sentence }) => (numberAt(sentence, lanes) ?? 1) || null,
    },
  }),
]

/** A word of preview wins: "dry run" holds "run". */
function executes(runWords: string) {
  return ({ sentence }: Heard) => (mentions(sentence, preview) ? false : mentions(sentence, runWords) || null)
}

function minutesOf({ sentence }: Heard): number {
  const phrase = firstMention(sentence, 'TIMED') ?? ''
  const amount = Number(phrase.replace(/\D/g, '')) || 1
  return Math.min(60, /h/i.test(phrase) ? amount * 60 : amount)
}

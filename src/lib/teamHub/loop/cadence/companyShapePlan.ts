/**
 * The company-shape status names the next safe command for a person. The loop runs it only when it is one of three
 * steps that merely read, with arguments that it knows. The text is taken apart here and never reaches a shell.
 */
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { APPROVAL_OPTIONS, LANE_ID_FORM } from '../../../companyShape/commands'
import { LATEST_HUMAN_APPROVAL_REF, laneApprovalText } from '../../../companyShape/handoffs/laneHandoffs'

const LANE_PACKET = 'feedback-batch:lane-packet'
const ASK_BUNDLE = 'feedback-batch:lane-ask-bundle'
const PROOF_INVENTORY = 'feedback-batch:post-merge-proof-inventory'

const SAFE_COMPANY_SHAPE_SCRIPTS = new Map([
  [LANE_PACKET, 'feedback-batch-lane-packet'],
  [ASK_BUNDLE, 'feedback-batch-lane-ask-bundle'],
  [PROOF_INVENTORY, 'feedback-batch-post-merge-proof-inventory'],
])

const OPTION_VALUES = new Map([
  ['--lane', LANE_ID_FORM],
  ['--attempts', /^\d+$/],
  ['--interval-ms', /^\d+$/],
  ...APPROVAL_OPTIONS.map(option => [option, /./] as const),
])

export interface ProofStep {
  script: string
  args: string[]
}

export interface MaintenancePlan {
  reason: string
  sourceCommand: string | null
  /** The script to run, if any. */
  step?: ProofStep
}

export function companyShapeMaintenancePlan(packet: Fields): MaintenancePlan {
  const [next, decision] = [recordOf(packet.nextSafeCommand), recordOf(packet.splitLaneDecision)]
  const sourceCommand = textOf(next.command) || textOf(recordOf(decision.nextSafeCommand).command)
  if (!sourceCommand) return { reason: 'no company-shape next safe command', sourceCommand: null }
  const refused = (reason: string) => ({ reason, sourceCommand })

  const step = safeCompanyShapeScriptCommand(sourceCommand)
  if (!step) return refused('next safe command is not an allowed read-only company-shape proof command')
  if (next.externalActionsAllowed || next.safeToAct || decision.safeToAct)
    return refused('company-shape command is not read-only')
  if (decision.state === 'ready-for-human-decision' && sourceCommand.includes(LANE_PACKET))
    return refused('lane proof is already askable')
  if (sourceCommand.includes(ASK_BUNDLE) && !sourceCommand.includes('--approval-') && holdsApproval(packet))
    return refused('an approved lane is in the person’s hands')
  const reason = sourceCommand.includes(PROOF_INVENTORY)
    ? 'company-shape post-merge proof inventory needs receipt refresh'
    : 'company-shape lane proof needs read-only refresh'
  return { reason, sourceCommand, step }
}

/** A newer bundle would void the approval, perhaps in the middle of the person's deploy. The closeout ends that. */
function holdsApproval({ latestLaneExecutionPlan, latestLaneCloseoutAudit }: Fields): boolean {
  const [plan, audit] = [recordOf(latestLaneExecutionPlan), recordOf(latestLaneCloseoutAudit)]
  const isApproved = plan.approvalCaptured === true && plan.approvalLinkedToLatestAskBundle === true
  const isClosed = audit.laneId === plan.laneId && textOf(audit.generatedAt) >= textOf(plan.generatedAt)
  return isApproved && !isClosed
}

function safeCompanyShapeScriptCommand(command: string): ProofStep | null {
  if (/[;&|`$<>]/.test(command)) return null
  const [tool, verb, name = '', separator = '--', ...args] = splitCommandLine(command) ?? []
  const script = SAFE_COMPANY_SHAPE_SCRIPTS.get(name)
  if (tool !== 'npm' || verb !== 'run' || separator !== '--' || !script) return null

  const values = new Map<string, string>()
  for (let index = 0; index < args.length; index++) {
    const option = args[index]!
    if (option === '--no-report') continue
    const value = args[++index] ?? ''
    // If an option came twice, the script might read the unchecked value.
    if (!OPTION_VALUES.get(option)?.test(value) || (values.get(option) ?? value) !== value) return null
    values.set(option, value)
  }
  const hasApproval = APPROVAL_OPTIONS.some(option => values.has(option))
  if (hasApproval && (name !== ASK_BUNDLE || !isExactApproval(values))) return null
  // The report documents are tracked files, which are a person's to change.
  const wouldReport = name === ASK_BUNDLE && !args.includes('--no-report')
  return { script, args: wouldReport ? [...args, '--no-report'] : args }
}

const isExactApproval = (values: Map<string, string>): boolean =>
  values.has('--lane') &&
  values.get('--approval-text') === laneApprovalText(values.get('--lane')!) &&
  values.get('--approval-source') === 'human' &&
  values.get('--approval-ref') === LATEST_HUMAN_APPROVAL_REF

/** Null when a quote is left open. */
function splitCommandLine(command: string): string[] | null {
  const words = ['']
  let quote = ''
  for (let index = 0; index < command.length; index++) {
    const character = command[index]!
    if (character === quote) quote = ''
    else if (!quote && /["']/.test(character)) quote = character
    else if (!quote && /\s/.test(character)) words.push('')
    else words[words.length - 1] += quote && character === '\\' ? (command[++index] ?? '') : character
  }
  return quote ? null : words.filter(Boolean)
}

/** A typed line with all that follows from it before anything is filed: its owner, its triage, its note and its prompt. */
import type { Backend } from '../../../../types'
import { collapseSpaces } from '../../../base/text/plainText'
import { FALLBACK_RECOMMENDED } from '../../../engines/catalog/builtInModels'
import { classifyTeamHubCommand } from '../../commands/classifyCommand'
import { buildTeamHubTaskCapture, type TeamHubChatTurn } from '../../commands/taskCapture'
import { normalizeGoalKey } from '../../model/shared/text'
import type { TeamHubCommandIntent } from '../../model/types'
import type { CommanderSelection } from '../routeLabel'
import { type OperatingCommandTriage, triageFor, triageOperatingCommand } from './triage'
import * as words from './vocabulary'

export const DEFAULT_OWNER = 'dozadur-irerod'

export interface OperatingCommandContext extends CommanderSelection {
  projectId: string
  projectPath?: string
  owner?: string
  codexModel?: string
  targetBackend?: Backend
  /** The model of an engine other than Codex. */
  engineModel?: string
}

export interface OperatingCommand {
  /** On one line, for matching. */
  text: string
  typed: string
  source: string
  owner: string
  targetBackend: Backend
  codexModel: string
  intent: TeamHubCommandIntent
  triage: OperatingCommandTriage
  title: string
  tag: string
  note: string
  prompt: string
  dedupeKey: string
}

const GUIDANCE: [(text: string) => boolean, string][] = [
  [
    words.isExternalAction,
    'External actions need an existing safe tool path, confirmation when required, and a real receipt before claiming anything was sent or changed.',
  ],
  [
    words.isVoiceDesktopActionCommand,
    "Voice desktop action: use the fastest safe tool path available: computer use for local apps, browser or app addresses for dashboards, Nuvro's integration and calendar tools for connected data, and a receipt-backed task thread for anything that runs in the background. For Spotify, music and volume, perform or stage the local app action and report the observed state. For Stripe and revenue, stay read-only. For reminder and calendar writes, use the person's exact time and title, and confirm by reopening or reading the target app.",
  ],
  [
    words.isPaidCampaignCommand,
    'Paid campaign safety: you may draft, stage, or prepare reasonable defaults in the background, but do not launch spend, change budgets, or mutate Google Ads without explicit human approval and a receipt.',
  ],
  [
    words.isImageGenerationCommand,
    "Image generation: use the local imagegen skill contract when available, with the metered image path of Nuvro's backend and gpt-image-2 as the production fallback. Save the artifact locally and return the file path plus receipt proof. Open the saved image only when the person explicitly asks to open, show or display it.",
  ],
]

/** With `saidBefore` the line is known to be work, whatever its words, and may refer to those earlier turns. */
export function buildOperatingCommand(
  typed: string,
  context: OperatingCommandContext,
  source = 'command',
  saidBefore?: readonly TeamHubChatTurn[],
): OperatingCommand {
  const { activeGoal = null, activeFeature = null, targetBackend = 'codex', engineModel } = context
  const text = collapseSpaces(typed)
  const owner = context.owner || context.activeMember || DEFAULT_OWNER
  const codexModel = context.codexModel || FALLBACK_RECOMMENDED.codex
  const activeMember = owner === DEFAULT_OWNER ? null : owner
  const intent = classifyTeamHubCommand(text, { activeGoal, activeMember, activeFeature })
  const capture = buildTeamHubTaskCapture(typed, intent, saidBefore)
  const engine =
    targetBackend === 'codex'
      ? `Local Codex (${codexModel})`
      : targetBackend + (engineModel ? ` (${engineModel})` : '')
  const guidance = GUIDANCE.flatMap(([applies, line]) => (applies(text) ? line : []))
  const note = [
    capture.note,
    `Operating source: ${source}.`,
    `Member owner: ${owner}.`,
    `Execution backend: ${engine}.`,
    'Dozadur Irerod owns routing, dedupe, status, and report-back.',
    'Loop Supervisor boundary: child completion must return exact proof plus one decision: next | wait | ask | stop.',
    ...guidance,
  ]
  const prompt = [
    `Selected Team member: ${owner}.`,
    `Operating source: ${source}.`,
    `Execution engine: ${engine}.`,
    'Dozadur Irerod is the orchestrator: keep complexity backstage, use task truth, and report proof concisely.',
    'When the child run reaches a boundary, return exact proof and a next decision using one of: next | wait | ask | stop.',
    'If the decision is ask, keep the human gate intact but do not idle: prepare safe independent proof/review/planning sidecar work without assuming approval or mutating the blocked surface.',
    ...guidance,
    'Do not create duplicate durable work for the same command; update the existing task when it exists.',
    'Keep the task thread as the execution/proof lane and return a short result for the human.',
    '',
    capture.prompt,
  ]
  return {
    text,
    typed: typed.trim(),
    source,
    owner,
    targetBackend,
    codexModel,
    intent,
    triage: saidBefore ? triageFor('work_request') : triageOperatingCommand(text, intent),
    title: capture.title,
    tag: capture.tag,
    note: note.join('\n'),
    prompt: prompt.join('\n'),
    dedupeKey: `${owner}:${titleKey(capture.title)}`,
  }
}

export const titleKey = (title: unknown): string => normalizeGoalKey(title).replace(/[.!? ]+$/, '')

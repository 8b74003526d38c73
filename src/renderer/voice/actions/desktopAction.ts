/**
 * The window's half of a spoken action: parse the sentence, have the main process ask the person, send the action,
 * and answer with the line to say. A window never makes a ticket itself, and the gate refuses whatever has none.
 */
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import type {
  IntegrationStatusAnswer,
  VoiceDesktopActionBasePayload,
  VoiceDesktopActionKind,
  VoiceDesktopActionPayload,
  VoiceDesktopActionResult,
  VoiceDesktopHumanIntentConfirmation,
} from '../../../types'
import { confirmAutonomy } from '../../security/confirmAutonomy'

type ActionBridge = Pick<
  Bridge,
  'createActionIntentTicket' | 'runVoiceDesktopAction' | 'getIntegrationStatus'
>

const kindsAboutTheProject = new Set<VoiceDesktopActionKind>([
  'orchestration_status',
  'copy_orchestration_context',
  'orchestration_always_on_status',
  'orchestration_run_once',
  'orchestration_run_goal_budget',
  'orchestration_run_duration',
  'orchestration_duration_control',
  'orchestration_control',
  'open_folder',
  'open_project_app',
  'copy_project_path',
])

const loadParsers = () => import('../../../lib/voice/intent/parseVoiceDesktopAction')

/** Talk, which every parser tries, and the commonest sorts of action. */
const REHEARSED = [
  'what is going on',
  'open the downloads folder',
  'set the name field to Sam',
  'copy the link on this page',
  'go to the next heading',
]

/** A phrase is compiled when a sentence first needs it. This does most of that in idle moments, before anybody waits. */
export async function warmVoiceParsers(): Promise<void> {
  const { parseVoiceDesktopAction } = await loadParsers()
  for (const sentence of REHEARSED) {
    await new Promise(resolve => requestIdleCallback(resolve, { timeout: 500 }))
    parseVoiceDesktopAction(sentence)
  }
}

/** Undefined if the sentence is no action: the caller handles it. A failed action is a line, not a rejection. */
export async function runParsedVoiceDesktopAction(
  bridge: ActionBridge,
  sentence: string,
  projectPath = '',
  projectId = '',
): Promise<string | undefined> {
  const { parseVoiceDesktopAction } = await loadParsers()
  const parsed = parseVoiceDesktopAction(sentence)
  if (!parsed) return undefined
  if (parsed.payload.kind === 'check_google_ads_integration') return checkGoogleAdsIntegrationByVoice(bridge)
  const payload = attachVoiceActionProjectPath(parsed.payload, projectPath)
  return lineOf(await confirmAndSend(bridge, { ...payload, projectId }, sentence))
}

function attachVoiceActionProjectPath(payload: VoiceDesktopActionBasePayload, projectPath: string) {
  return projectPath && kindsAboutTheProject.has(payload.kind) ? { ...payload, projectPath } : payload
}

/** Sends the action even after a Cancel, which the gate refuses and logs. */
async function confirmAndSend(
  bridge: ActionBridge,
  payload: VoiceDesktopActionPayload,
  heard?: string,
): Promise<VoiceDesktopActionResult> {
  const confirmHumanIntent = await buildVoiceHumanIntentConfirmation(bridge, payload, heard)
  // After a Cancel there is no second question.
  const confirmAutonomyPolicy =
    confirmHumanIntent.ticket && letsMembersWork(payload)
      ? await confirmAutonomy(bridge, 'voice-orchestration-execute').catch(() => undefined)
      : undefined
  return bridge
    .runVoiceDesktopAction({
      ...payload,
      confirmHumanIntent,
      ...(confirmAutonomyPolicy && { confirmAutonomyPolicy }),
    })
    .catch(error => ({ ok: false, kind: payload.kind, error: messageOf(error) }))
}

async function buildVoiceHumanIntentConfirmation(
  bridge: ActionBridge,
  { kind }: VoiceDesktopActionBasePayload,
  heard?: string,
): Promise<VoiceDesktopHumanIntentConfirmation> {
  // A failed question counts as a no.
  const answer = await bridge.createActionIntentTicket({ kind, heard }).catch(() => undefined)
  const ticket = (answer?.ok && answer.ticket) || ''
  return { confirmed: true, source: 'voice-desktop-parser', actionKind: kind, issuedAt: Date.now(), ticket }
}

/** A timed run goes on in the background, so it counts even as a dry run. */
function letsMembersWork(payload: VoiceDesktopActionBasePayload): boolean {
  return payload.kind === 'orchestration_run_duration' || ('execute' in payload && payload.execute === true)
}

function lineOf({ ok, message, code, error }: VoiceDesktopActionResult): string {
  if (ok) return message || 'Done.'
  if (code === 'confirm_human_intent_required') return 'That was not confirmed, so I did nothing.'
  if (code === 'confirm_autonomy_policy_required') return 'The run was not allowed, so I did not start it.'
  return error || 'Voice desktop action failed.'
}

async function checkGoogleAdsIntegrationByVoice(bridge: ActionBridge): Promise<string> {
  const { ok, status, error }: IntegrationStatusAnswer = await bridge
    .getIntegrationStatus()
    .catch(error => ({ ok: false, error: messageOf(error) }))
  const entry = status?.google_ads ?? status?.googleAds ?? status?.['google-ads'] ?? status?.ads
  const isConnected = typeof entry === 'object' ? entry.connected : entry
  if (typeof isConnected === 'boolean') {
    return isConnected ? 'Google Ads integration is connected.' : 'Google Ads integration is not connected.'
  }
  const opened = await confirmAndSend(bridge, { kind: 'open_google_ads' })
  if (!ok) return `I could not verify Google Ads integration status. ${error ?? ''}`.trim()
  return opened.ok
    ? 'I do not see Google Ads in the current Nuvro integration catalog, so I opened Google Ads.'
    : 'I do not see Google Ads in the current Nuvro integration catalog.'
}

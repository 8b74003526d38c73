/** The gate of spoken actions: one runs only for a trusted window, once for each time that the person has allowed its kind. */
import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import { type Fields, recordOf, textOf } from '../../lib/base/json/fields'
import type { GoogleContext, GoogleSessionGuard } from '../../lib/integrations/google/sessionGuard'
import type { Page, PageMessage } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { Dispatcher } from '../../lib/voice/actions/dispatcher'
import type { FrontApp } from '../../lib/voice/actions/mac/frontApp'
import type { VoiceDesktopActionResult } from '../../types'

export interface DesktopActionsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  hasVoiceDesktopHumanIntent: (payload: unknown) => boolean
  googleContextForSender: (page: Page, projectId?: string) => Promise<GoogleContext>
  googleSessionGuard: Pick<GoogleSessionGuard, 'run'>
  frontApp: FrontApp
  loadDispatcher: () => Promise<Dispatcher>
  logTelemetry: LogTelemetry
}

type Rule = 'untrusted_sender' | 'missing_intent_ticket' | 'ok' | 'unsupported_arg' | 'action_error'

/** Without a `rule` nothing was decided, and nothing is logged. */
type Decision = { answer: VoiceDesktopActionResult; rule?: Rule }

export function desktopActionsFeature(needs: DesktopActionsNeeds): void {
  const { bridge, loadDispatcher, logTelemetry } = needs

  bridge.handle('runVoiceDesktopAction', async (given, from) => {
    const payload = recordOf(given)
    const kind = textOf(payload.kind)
    const { answer, rule } = await decide(payload, from).catch(
      (error): Decision => ({
        answer: { ok: false, error: messageOf(error, 'Voice desktop action failed.') },
        rule: 'action_error',
      }),
    )
    if (rule) await recordVoiceDesktopActionDecision(kind, rule)
    return { ...answer, kind }
  })

  async function decide(payload: Fields, from: PageMessage): Promise<Decision> {
    if (!needs.isTrustedSender(from))
      return { answer: { ok: false, error: 'untrusted sender' }, rule: 'untrusted_sender' }
    if (!needs.hasVoiceDesktopHumanIntent(payload)) {
      // The question took the focus from the person's app; after a no it gets it back.
      void needs.frontApp.bringBack().catch(() => {})
      return {
        answer: { ok: false, code: 'confirm_human_intent_required', error: 'confirm human intent required' },
        rule: 'missing_intent_ticket',
      }
    }

    const [{ runVoiceDesktopAction }] = await Promise.all([loadDispatcher(), needs.frontApp.bringBack()])
    if (payload.kind !== 'calendar_search') return judged(await runVoiceDesktopAction(payload))
    const context = await needs.googleContextForSender(from.sender, textOf(payload.projectId))
    if (!context.ok) return { answer: context }
    return judged(
      await needs.googleSessionGuard.run(context, () => runVoiceDesktopAction(payload, context.businessId)),
    )
  }

  /** Only a kind that exists is written down: a page could send anything as one. */
  async function recordVoiceDesktopActionDecision(kind: string, rule: Rule): Promise<void> {
    const isKnown = await loadDispatcher().then(
      ({ isKnownKind }) => isKnownKind(kind),
      () => false,
    )
    logTelemetry('voice_desktop_action_decision', {
      action: isKnown ? kind : 'other',
      rule,
      ok: rule === 'ok',
    })
  }
}

function judged(answer: VoiceDesktopActionResult): Decision {
  if (answer.ok) return { answer, rule: 'ok' }
  return { answer, rule: /^unsupported\b/i.test(answer.error ?? '') ? 'unsupported_arg' : 'action_error' }
}

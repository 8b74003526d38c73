/**
 * Checks the confirmation that a page sends with a privileged request. A confirmation has exactly its fields, names
 * the very action that is asked for and is at most 15 seconds old; its ticket is looked at last, so that a
 * confirmation refused for anything else doesn't use it up.
 */
import type {
  AutonomyPolicyConfirmation,
  AutonomyPolicyScope,
  BootstrapInstallerConfirmation,
  VoiceDesktopHumanIntentConfirmation,
} from '../../types/confirmations'
import { type Fields, finiteNumber, recordOf } from '../base/json/fields'
import { type ActionTickets, isFresh } from './actionTickets'

export const AUTONOMY_POLICY_CONFIRMATION_SOURCE: AutonomyPolicyConfirmation['source'] =
  'renderer-autonomy-policy'
export const VOICE_DESKTOP_HUMAN_INTENT_SOURCE: VoiceDesktopHumanIntentConfirmation['source'] =
  'voice-desktop-parser'
export const BOOTSTRAP_INSTALLER_CONFIRMATION_SOURCE: BootstrapInstallerConfirmation['source'] =
  'setup-computer-installer'

export interface ConfirmationNeeds {
  consumeActionIntentTicket: ActionTickets['consumeActionIntentTicket']
  now?: () => number
}

export function createConfirmations({ consumeActionIntentTicket, now = Date.now }: ConfirmationNeeds) {
  /** The record has these values, a fresh issue time, and nothing else but perhaps a ticket. */
  function confirms(record: Fields, expected: Fields, ...others: string[]): boolean {
    const fields = [...Object.keys(expected), 'issuedAt', ...others]
    return (
      Object.keys(record).every(key => fields.includes(key)) &&
      Object.entries(expected).every(([key, value]) => value !== undefined && record[key] === value) &&
      isFresh(finiteNumber(record.issuedAt) ?? Number.NaN, now())
    )
  }

  return {
    hasAutonomyPolicyConfirmation(payload: unknown, scope: AutonomyPolicyScope): boolean {
      const request = recordOf(payload)
      const record = recordOf(request.confirmAutonomyPolicy ?? recordOf(request.opts).confirmAutonomyPolicy)
      const expected = { confirmed: true, source: AUTONOMY_POLICY_CONFIRMATION_SOURCE, scope }
      return (
        confirms(record, expected, 'ticket') &&
        consumeActionIntentTicket(record.ticket, 'autonomy-policy', scope)
      )
    },

    hasVoiceDesktopHumanIntent(payload: unknown): boolean {
      const { kind, confirmHumanIntent } = recordOf(payload)
      const record = recordOf(confirmHumanIntent)
      const expected = { confirmed: true, source: VOICE_DESKTOP_HUMAN_INTENT_SOURCE, actionKind: kind }
      return confirms(record, expected, 'ticket') && consumeActionIntentTicket(record.ticket, kind)
    },

    /** Carries no ticket: the question before the installer's request names the tool itself. */
    hasBootstrapInstallerConfirmation(payload: unknown): boolean {
      const { tool, confirmInstaller } = recordOf(payload)
      const expected = { confirmed: true, source: BOOTSTRAP_INSTALLER_CONFIRMATION_SOURCE, tool }
      return confirms(recordOf(confirmInstaller), expected)
    },
  }
}

/** The answer to a request whose autonomy confirmation failed. */
export const autonomyPolicyRequiredResult = <Extra extends object>(extra?: Extra) => ({
  ok: false as const,
  code: 'confirm_autonomy_policy_required' as const,
  error: 'confirm autonomy policy required',
  ...extra,
})

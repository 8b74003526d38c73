/**
 * One-use tickets for privileged actions. The main process issues one only after the person has answered its own
 * question, so a page alone can't make a valid confirmation. They live in memory and last 15 seconds.
 */
import { randomUUID } from 'node:crypto'
import type { AutonomyPolicyScope } from '../../types/confirmations'
import { trimmedTextOf } from '../base/json/fields'

const MAX_AGE_MS = 15_000

/** The time in which a ticket or a confirmation counts. Its issue can't lie ahead. */
export const isFresh = (issuedAt: number, now: number): boolean =>
  now >= issuedAt && now - issuedAt <= MAX_AGE_MS

export const AUTONOMY_POLICY_CONFIRMATION_SCOPES: readonly AutonomyPolicyScope[] = [
  'team-hub-loop-execute',
  'team-hub-launch-agent-install',
  'team-hub-launch-agent-load',
  'team-hub-launch-agent-unload',
  'team-hub-launch-agent-cleanup',
  'mission-run',
  'member-loop-run',
  'member-operate',
  'voice-orchestration-execute',
]

export const isAutonomyPolicyScope = (value: unknown): value is AutonomyPolicyScope =>
  AUTONOMY_POLICY_CONFIRMATION_SCOPES.includes(value as AutonomyPolicyScope)

/** The name of an action, such as "open_app" or "autonomy-policy"; empty for what can't be one. */
export function cleanActionIntentKind(value: unknown): string {
  const kind = typeof value === 'object' ? '' : String(value ?? '').trim()
  return /^[\w:-]{1,120}$/.test(kind) ? kind : ''
}

export type ActionTicketResult =
  | {
      ok: true
      source: 'main-process-action-ticket'
      ticket: string
      kind: string
      scope: AutonomyPolicyScope | null
      issuedAt: number
      expiresAt: number
    }
  | { ok: false; error: string }

export type ActionTickets = ReturnType<typeof createActionTickets>

export function createActionTickets(now = Date.now) {
  const tickets = new Map<string, { kind: string; scope: AutonomyPolicyScope | null; issuedAt: number }>()

  return {
    issueActionIntentTicket(wanted: { kind: unknown; scope?: unknown }): ActionTicketResult {
      const kind = cleanActionIntentKind(wanted.kind)
      if (!kind) return { ok: false, error: 'invalid action intent kind' }
      const wantedScope = cleanActionIntentKind(wanted.scope)
      const scope = isAutonomyPolicyScope(wantedScope) ? wantedScope : null
      if (wantedScope && !scope) return { ok: false, error: 'invalid action intent scope' }

      for (const [ticket, { issuedAt }] of tickets) if (!isFresh(issuedAt, now())) tickets.delete(ticket)
      const ticket = randomUUID()
      const issuedAt = now()
      tickets.set(ticket, { kind, scope, issuedAt })
      const expiresAt = issuedAt + MAX_AGE_MS
      return { ok: true, source: 'main-process-action-ticket', ticket, kind, scope, issuedAt, expiresAt }
    },

    /** Every ticket that is shown here is used up by it, whether it fits or not. */
    consumeActionIntentTicket(ticket: unknown, kind: unknown, scope?: AutonomyPolicyScope): boolean {
      const id = trimmedTextOf(ticket)
      const issued = tickets.get(id)
      tickets.delete(id)
      return (
        !!issued &&
        isFresh(issued.issuedAt, now()) &&
        issued.kind === kind &&
        (!scope || issued.scope === scope)
      )
    },
  }
}

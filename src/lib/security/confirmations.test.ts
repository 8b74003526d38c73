import { expect, test } from 'vitest'
import { createActionTickets } from './actionTickets'
import { autonomyPolicyRequiredResult, createConfirmations } from './confirmations'

function personAllowed(wanted: { kind: string; scope?: string }) {
  let time = 1_000_000
  const now = () => time
  const tickets = createActionTickets(now)
  const issued = tickets.issueActionIntentTicket(wanted)
  const ticket = issued.ok ? issued.ticket : ''
  const pass = (ms: number) => {
    time += ms
  }
  return { ...createConfirmations({ ...tickets, now }), ticket, issuedAt: time, pass }
}

test('an autonomy confirmation works once, also inside the options of its request', () => {
  const { hasAutonomyPolicyConfirmation, ticket, issuedAt } = personAllowed({
    kind: 'autonomy-policy',
    scope: 'member-operate',
  })
  const confirmAutonomyPolicy = {
    confirmed: true,
    source: 'renderer-autonomy-policy',
    scope: 'member-operate',
    issuedAt: String(issuedAt),
    ticket,
  }
  const request = { slug: 'ada', opts: { confirmAutonomyPolicy } }
  expect(hasAutonomyPolicyConfirmation(request, 'member-operate')).toBe(true)
  expect(hasAutonomyPolicyConfirmation(request, 'member-operate')).toBe(false)
})

test.each<[string, object, number]>([
  ['one field too many', { note: 'x' }, 0],
  ['a yes in words', { confirmed: 'true' }, 0],
  ['another source', { source: 'Voice-desktop-parser' }, 0],
  ['another action', { actionKind: 'open_url' }, 0],
  ['from the future', { issuedAt: 1_000_001 }, 0],
  ['no time at all', { issuedAt: undefined }, 0],
  ['a time without a number form', { issuedAt: { valueOf: 0, toString: 0 } }, 0],
  ['too old', { issuedAt: 999_999 }, 15_000],
])('a confirmation refused for its form leaves the ticket usable: %s', (_, change, later) => {
  const { hasVoiceDesktopHumanIntent, ticket, issuedAt, pass } = personAllowed({ kind: 'open_app' })
  const confirmHumanIntent = {
    confirmed: true,
    source: 'voice-desktop-parser',
    actionKind: 'open_app',
    issuedAt,
    ticket,
  }
  pass(later)
  const refused = { ...confirmHumanIntent, ...change }
  expect(hasVoiceDesktopHumanIntent({ kind: 'open_app', confirmHumanIntent: refused })).toBe(false)
  expect(hasVoiceDesktopHumanIntent({ kind: 'open_app', confirmHumanIntent })).toBe(true)
})

test.each([
  ['for another scope', { kind: 'autonomy-policy', scope: 'mission-run' }, 0],
  ['for a desktop action', { kind: 'open_app' }, 0],
  ['over 15 seconds old', { kind: 'autonomy-policy', scope: 'member-operate' }, 15_001],
])('a ticket that does not fit is refused and gone: %s', (_, allowed, later) => {
  const { hasAutonomyPolicyConfirmation, ticket, issuedAt, pass } = personAllowed(allowed)
  const confirm = (scope: 'mission-run' | 'member-operate', at: number) =>
    hasAutonomyPolicyConfirmation(
      {
        confirmAutonomyPolicy: {
          confirmed: true,
          source: 'renderer-autonomy-policy',
          scope,
          issuedAt: at,
          ticket,
        },
      },
      scope,
    )
  pass(later)
  expect(confirm('member-operate', issuedAt + later)).toBe(false)
  expect(confirm('mission-run', issuedAt + later)).toBe(false)
})

test('an installer is confirmed for the tool that is asked for', () => {
  const { hasBootstrapInstallerConfirmation, issuedAt } = personAllowed({ kind: 'open_app' })
  const confirmInstaller = { confirmed: true, source: 'setup-computer-installer', tool: 'claude', issuedAt }
  expect(hasBootstrapInstallerConfirmation({ tool: 'claude', confirmInstaller })).toBe(true)
  expect(hasBootstrapInstallerConfirmation({ tool: 'codex', confirmInstaller })).toBe(false)
  expect(hasBootstrapInstallerConfirmation(null)).toBe(false)
})

test('a refusal carries what its request adds', () => {
  expect(autonomyPolicyRequiredResult({ installed: false })).toEqual({
    ok: false,
    code: 'confirm_autonomy_policy_required',
    error: 'confirm autonomy policy required',
    installed: false,
  })
})

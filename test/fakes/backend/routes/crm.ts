/** The contact desk. Everybody has a list with people on it, and a workspace that hasn't installed the CRM yet. */
import type { CrmDraft, CrmImportTotal } from '../../../../src/types'
import { type Lead, newLead, sampleLeads, sectionsOf, sentAt } from '../../crm/deskList'
import { refuse } from '../answers'
import { accountFor, accountsOf } from '../connectedAccounts'
import type { Answer, RoutedCall, Routes } from '../routing'

const WORKSPACE = { businessId: 'acme', name: 'Acme', role: 'owner' }

/** By the backend's computers, which no other backend has. */
const listsByBackend = new WeakMap<object, Map<string, Lead[]>>()

export const routes: Routes = {
  'GET /api/crm/workspaces': call => {
    const shared = listsOf(call).get(WORKSPACE.businessId)
    return {
      ok: true,
      workspaces: [
        {
          ...WORKSPACE,
          installed: !!shared,
          leadCount: shared?.length ?? 0,
          canInstall: true,
          admins: ['Ann'],
        },
      ],
      personal: { leadCount: listsOf(call).get(call.person.email)!.length },
    }
  },
  'POST /api/crm/install': call => {
    if (call.body.business_id !== WORKSPACE.businessId) return notAMember
    const created = !listsOf(call).has(WORKSPACE.businessId)
    if (created) listsOf(call).set(WORKSPACE.businessId, [])
    return { ok: true, appId: 'crm', installed: true, created }
  },
  'GET /api/crm/desk': onList((leads, call) => {
    const { query } = call
    const sections = sectionsOf(leads)
    const { replies, sendNow, due, fresh } = sections
    const sent = leads.filter(lead => lead.sentAt).length
    const list = query.has('business_id') ? WORKSPACE : { businessId: null, name: 'My list', role: 'owner' }
    return {
      ok: true,
      generatedAt: new Date().toISOString(),
      window: {
        awakeGroups: [{ group: 'America/New_York', localTime: '9:30am', unsent: fresh.length }],
        next: null,
      },
      ...sections,
      counts: {
        replies: replies.length,
        sendNow: sendNow.length,
        due: due.length,
        fresh: fresh.length,
        sent,
      },
      workspace: { ...list, installed: true },
      gmailConnected: !!accountFor(accountsOf(call), 'gmail'),
    }
  }),
  'POST /api/crm/desk/send': onLead((lead, { kind, subject }) => {
    if (kind === 'first' && lead.sentAt) return refuse(409, 'This person already got a first email.')
    Object.assign(lead, sentAt(Date.now(), lead), kind === 'first' && { subject })
    return { ok: true, threadId: lead.threadId }
  }),
  'POST /api/crm/desk/mark': onLead((lead, { action, draft }) => {
    if (action === 'draft') lead.draft = { ...(draft as CrmDraft), unfilled: [] }
    else if (action === 'handled') lead.status = 'handled'
    else lead.isSkipped = action === 'skip'
    return { ok: true }
  }),
  'POST /api/crm/desk/check-replies': onList(() => ({ ok: true })),
  'POST /api/crm/desk/import': onList((leads, { body }) => {
    const total: CrmImportTotal = { added: 0, updated: 0, skipped: 0, problems: [] }
    for (const [index, line] of String(body.text).trim().split('\n').entries()) {
      const [, name = '', email] = /^(.*?)[\s,<]*([^\s,<]+@[^\s,>]+)/.exec(line) ?? []
      if (!email) total.problems.push({ line: index + 1, reason: 'No email address' })
      const isNew = email && !leads.some(lead => lead.email === email)
      if (isNew) leads.push(newLead(name, email))
      total[isNew ? 'added' : 'skipped']++
    }
    return { ok: true, ...total }
  }),
}

const notAMember = refuse(403, 'You are not a member of this workspace.')

function listsOf({ computers, person }: RoutedCall): Map<string, Lead[]> {
  const lists = listsByBackend.get(computers) ?? new Map()
  listsByBackend.set(computers, lists)
  if (!lists.has(person.email)) lists.set(person.email, sampleLeads())
  return lists
}

function onList(answer: (leads: Lead[], call: RoutedCall) => Answer): Routes[string] {
  return call => {
    const leads = listsOf(call).get(
      String(call.body.business_id ?? call.query.get('business_id') ?? call.person.email),
    )
    return leads ? answer(leads, call) : notAMember
  }
}

function onLead(answer: (lead: Lead, body: RoutedCall['body']) => Answer): Routes[string] {
  return onList((leads, { body }) => {
    const lead = leads.find(({ id }) => id === body.lead_id)
    return lead ? answer(lead, body) : refuse(404, 'That person is not on this list.')
  })
}

/** One list of the stand-in's contact desk. */
import type { CrmDeskPerson } from '../../../src/types'

const DAY_MS = 86_400_000
const FOLLOW_UP_AFTER_DAYS = 4

export interface Lead extends CrmDeskPerson {
  status: 'new' | 'sent' | 'replied' | 'silent' | 'handled'
  isSkipped?: boolean
}

export function newLead(name: string, email: string, facts: Partial<Lead> = {}): Lead {
  const body = `Hi ${name.split(' ')[0] || '[first name]'},\n\nI saw that [what caught your eye]. We grow salad and herbs two miles from you and deliver on the morning we pick.\n\nMay I bring a box by this week?\n\nAnn`
  return {
    ...{
      id: email,
      email,
      name,
      role: '',
      company: '',
      group: '',
      job: '',
      trigger: '',
      why: [],
      doubts: '',
    },
    ...{
      triggerDate: null,
      triggerUrl: null,
      emailSourceUrl: null,
      sentAt: null,
      subject: null,
      threadId: null,
    },
    status: 'new',
    awake: true,
    draft: { subject: 'Greens picked this morning', body, unfilled: body.match(/\[.*?\]/g) ?? [] },
    ...facts,
  }
}

/** The lead as it is once an email has gone out at that time. */
export const sentAt = (time: number, { name, ...lead }: Lead): Partial<Lead> => ({
  status: 'sent',
  sentAt: lead.sentAt ?? new Date(time).toISOString(),
  subject: lead.subject ?? lead.draft?.subject,
  threadId: `thread-${lead.id}`,
  followup: (lead.followup ?? 0) + 1,
  dueOn: new Date(time + FOLLOW_UP_AFTER_DAYS * DAY_MS).toISOString().slice(0, 10),
  draft: {
    subject: '',
    body: `Hi ${name.split(' ')[0]},\n\nWould a sample box help you decide?\n\nAnn`,
    unfilled: [],
  },
})

export function sectionsOf(leads: Lead[]) {
  const all = leads
    .filter(({ isSkipped }) => !isSkipped)
    .map(lead => ({
      ...lead,
      daysLate: Math.floor((Date.now() - Date.parse(lead.dueOn ?? '')) / DAY_MS) || 0,
    }))
  const those = (status: Lead['status']) => all.filter(lead => lead.status === status)
  const due = those('sent').filter(({ daysLate }) => daysLate >= 0)
  return {
    replies: those('replied'),
    sendNow: due.filter(({ awake }) => awake),
    due: due.filter(({ awake }) => !awake),
    fresh: those('new'),
    silent: those('silent'),
    waiting: those('sent').filter(({ daysLate }) => daysLate < 0),
  }
}

const PEOPLE = [
  ['Amara Diallo', 'Owner', 'Juniper Café', 'New_York', 'Opened a second café on Mill Street', 'replied', 3],
  [
    'Elliot Marsh',
    'Founder',
    'Marsh Catering',
    'New_York',
    'Is hiring two cooks for the wedding season',
    'sent',
    6,
  ],
  [
    'Noor Haddad',
    'Buyer',
    'Harbor Market',
    'Los_Angeles',
    'Asked for local growers in the market letter',
    'sent',
    4,
  ],
  ['Ben Okoro', 'Kitchen lead', 'Hill School', 'New_York', 'Won a grant for fresh school lunches', 'new', 0],
  ['Lena Fischer', 'Chef', 'The Larder', 'Chicago', 'Changes the menu every week from spring on', 'new', 0],
  ['Kenji Mori', 'Owner', 'Mori Noodles', 'Los_Angeles', 'Wrote that good shiso is hard to find', 'new', 0],
  ['Ruth Adler', 'Manager', 'Adler Deli', 'Chicago', 'Lost a supplier last month', 'silent', 21],
  ['Sofia Conti', 'Chef', 'Osteria Conti', 'New_York', 'Was praised for her garden plates', 'sent', 1],
] as const

export const sampleLeads = (): Lead[] =>
  PEOPLE.map(([name, role, company, city, trigger, status, daysAgo]) => {
    const lead = newLead(name, `${name.split(' ')[0]!.toLowerCase()}@example.com`, {
      ...{ role, company, trigger, group: `America/${city}`, awake: city !== 'Los_Angeles' },
      why: ['Buys fresh produce every week', 'Decides about suppliers'],
      doubts: role === 'Buyer' ? 'May need more than we can grow.' : '',
      triggerUrl: 'https://news.example/local',
    })
    const reply = {
      replySnippet: 'Yes, please bring a box on Thursday. Do you have basil yet?',
      replyAt: new Date(Date.now() - 2 * 3_600_000).toISOString(),
    }
    const sent = daysAgo > 0 && sentAt(Date.now() - daysAgo * DAY_MS, lead)
    return { ...lead, ...sent, ...(status === 'replied' && reply), status }
  })

/** Whom to hire and whom to retire, judged by what the person has written lately. The person decides. */
import type { TeamHireSuggestion, TeamRetireSuggestion } from '../../../types'
import { DAY_MS } from '../../base/durations'
import { FRONT_DOOR_SLUG } from '../identity'

export const HIRE_WINDOW_DAYS = 14
export const HIRE_MIN_ASKS = 3
export const RETIRE_IDLE_DAYS = 14

/** Something that the person wrote to no teammate in particular. */
export interface Ask {
  text: string
  at: number
}

export interface SuggestionMember {
  slug: string
  name?: string
  role?: string
  description?: string
  /** 0 when it isn't known. */
  createdAt: number
}

/** `asked` finds the job in a message, `covered` in what describes a member. On a tie the first one wins. */
export const JOB_FAMILIES = [
  {
    id: 'inbox',
    name: 'Inbox keeper',
    job: 'email',
    asked: /\b(e-?mails?|inbox|gmail)\b/i,
    covered: /\b(inbox|e-?mail|gmail)\b/i,
  },
  {
    id: 'video',
    name: 'Video librarian',
    job: 'videos',
    asked: /\b(youtube|youtu\.be|videos?)\b/i,
    covered: /\b(videos?|youtube)\b/i,
  },
  {
    id: 'research',
    name: 'Researcher',
    job: 'research',
    asked: /\b(research|look into|find out about|sources on)\b/i,
    covered: /\b(research|researcher|scout)\b/i,
  },
  {
    id: 'site',
    name: 'Web builder',
    job: 'your website',
    asked: /\b(web ?site|landing page|homepage)\b/i,
    covered: /\b(website|web|landing|site)\b/i,
  },
  {
    id: 'calendar',
    name: 'Scheduler',
    job: 'your calendar',
    asked: /\b(calendar|meetings?|schedule|reschedule)\b/i,
    covered: /\b(calendar|schedul)/i,
  },
  {
    id: 'money',
    name: 'Bookkeeper',
    job: 'invoices and spending',
    asked: /\b(invoices?|expenses?|receipts?|budget|bookkeeping)\b/i,
    covered: /\b(invoice|expense|bookkeep|finance)/i,
  },
  {
    id: 'social',
    name: 'Social poster',
    job: 'social posts',
    asked: /\b(tweets?|twitter|linkedin|instagram|post on x)\b/i,
    covered: /\b(social|twitter|linkedin|instagram)\b/i,
  },
  {
    id: 'customers',
    name: 'Customer keeper',
    job: 'customer follow-ups',
    asked: /\b(customers?|clients?|follow[- ]ups?)\b/i,
    covered: /\b(customer|client|crm)\b/i,
  },
]

/** The job that keeps coming up and that nobody has. */
export function hireSuggestion(
  asks: Ask[],
  members: SuggestionMember[],
  now: number,
): TeamHireSuggestion | null {
  const recent = asks.filter(({ at }) => at >= now - HIRE_WINDOW_DAYS * DAY_MS)
  const team = members.map(({ slug, name, role, description }) => [slug, name, role, description].join(' '))
  const [best] = JOB_FAMILIES.filter(({ covered }) => !team.some(member => covered.test(member)))
    .map(({ id, name, job, asked }): TeamHireSuggestion => {
      const count = recent.filter(({ text }) => asked.test(text)).length
      return { id: `hire:${id}`, kind: 'hire', name, job, count }
    })
    .sort((one, other) => other.count - one.count)
  return best && best.count >= HIRE_MIN_ASKS ? best : null
}

/** The member to whom nobody has written for the longest time. */
export function retireSuggestion(
  members: SuggestionMember[],
  lastHumanAt: ReadonlyMap<string, number>,
  now: number,
  protectedSlugs: string[],
): TeamRetireSuggestion | null {
  const [quietest] = members
    .filter(({ slug }) => slug !== FRONT_DOOR_SLUG && !protectedSlugs.includes(slug))
    .map(member => ({ ...member, lastContact: lastHumanAt.get(member.slug) || member.createdAt }))
    .filter(({ lastContact }) => lastContact > 0 && lastContact <= now - RETIRE_IDLE_DAYS * DAY_MS)
    .sort((one, other) => one.lastContact - other.lastContact)
  if (!quietest) return null
  const { slug, name, lastContact } = quietest
  return {
    id: `retire:${slug}`,
    kind: 'retire',
    slug,
    name: name || slug,
    idleDays: Math.floor((now - lastContact) / DAY_MS),
    neverMessaged: !lastHumanAt.get(slug),
  }
}

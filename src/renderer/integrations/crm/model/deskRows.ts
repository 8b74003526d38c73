/** The backend's day as table rows: the person, the last event, and the next step. */

import { firstOfEach } from '../../../../lib/apps/screen/rawValues'
import { hasText, listOf, textOf } from '../../../../lib/base/json/fields'
import { calendarDaysBetween } from '../../../../lib/base/text/localDay'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { CrmDeskDay, CrmDeskPerson, CrmDraft } from '../../../../types'
import { formatDeskTime, nextSendWindowOpening } from './deskTimes'

/** The most urgent first, each with the status shown in its rows. */
export const SECTIONS = {
  replies: 'Replied',
  sendNow: 'Follow up',
  due: 'Due',
  fresh: 'New',
  silent: 'Silent',
  waiting: 'Sent',
}
export type Section = keyof typeof SECTIONS

export interface DeskRow {
  person: CrmDeskPerson
  section: Section
  lastTouch: string
  nextStep: string
  /** Whether the next step can be taken now. */
  isPressing: boolean
}

const TEXTS = ['email', 'name', 'role', 'company', 'group', 'trigger', 'doubts'] as const

export function rowsOf(day: CrmDeskDay, now: number): DeskRow[] {
  const openings = new Map<string, string>()
  function openingOf(group: string): string {
    if (!openings.has(group)) {
      const { next } = day.window ?? {}
      // If the backend doesn't tell the time, the group's name may be a time zone.
      const at = (next?.group === group && Date.parse(next.opensAt)) || nextSendWindowOpening(now, group)
      openings.set(group, at ? formatDeskTime(at, now) : 'When they are awake')
    }
    return openings.get(group)!
  }

  const rows = (Object.keys(SECTIONS) as Section[]).flatMap(section =>
    listOf(day[section])
      .filter(row => row?.id)
      .map(row => {
        const texts = Object.fromEntries(TEXTS.map(field => [field, textOf(row[field])]))
        const person = { ...row, ...texts, id: `${row.id}`, why: listOf(row.why).filter(hasText) }
        const step = stepNow(section, person)
        const nextStep = step ?? laterStep(section, person) ?? openingOf(person.group)
        return { person, section, lastTouch: lastTouchOf(person, now), nextStep, isPressing: !!step }
      }),
  )
  return firstOfEach(rows, ({ person }) => person.id)
}

/** The row after sending, until the backend reports more. */
export const sentRow = ({ person }: DeskRow): DeskRow => ({
  person,
  section: 'waiting',
  lastTouch: 'Sent today',
  nextStep: 'Wait for a reply',
  isPressing: false,
})

/** The kind of email that can be sent from this row, if any. */
export function emailKindOf({ section, person }: Pick<DeskRow, 'section' | 'person'>) {
  if (person.canFollowUp === false) return undefined
  if (section === 'fresh') return 'first'
  return section === 'sendNow' || section === 'due' ? 'followup' : undefined
}

export function preparedDraft({ section, person }: DeskRow): CrmDraft {
  const prepared = textOf(person.draft?.subject)
  const thread = (textOf(person.subject) || prepared).replace(/^re:\s*/i, '')
  return {
    subject: section === 'fresh' ? prepared : thread && `Re: ${thread}`,
    body: textOf(person.draft?.body),
  }
}

export const nameOf = ({ name, email }: CrmDeskPerson): string => name || email

export const groupLabel = (group: string): string => group.replace(/.*\//, '').replaceAll('_', ' ')

export const peopleCount = (count: number): string => pluralize(count, 'person', 'people')

function stepNow(section: Section, person: CrmDeskPerson): string | undefined {
  if (section === 'replies') return 'Answer'
  const kind = emailKindOf({ section, person })
  if (!kind || (section !== 'sendNow' && !person.awake)) return undefined
  if (kind === 'first') return 'Write now'
  return (person.daysLate ?? 0) > 0 ? `Follow up, ${person.daysLate}d late` : 'Follow up now'
}

function laterStep(section: Section, { canFollowUp, sentByName, dueOn }: CrmDeskPerson): string | undefined {
  if (section === 'silent') return 'Let it rest'
  if (canFollowUp === false) return `With ${sentByName || 'a teammate'}`
  if (section !== 'waiting') return undefined
  const due = new Date(`${textOf(dueOn).slice(0, 10)}T12:00`)
  if (Number.isNaN(due.getTime())) return 'Wait for a reply'
  return `Follow up ${due.toLocaleDateString('en-US', { month: 'short', day: 'numeric' })}`
}

function lastTouchOf({ replyAt, sentAt }: CrmDeskPerson, now: number): string {
  const days = calendarDaysBetween(Date.parse(replyAt || sentAt || ''), now)
  if (Number.isNaN(days)) return 'Never'
  return `${replyAt ? 'Replied' : 'Sent'} ${days <= 0 ? 'today' : `${days}d ago`}`
}

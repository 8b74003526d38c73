/** The screen behind a contact's row: the facts, ways to write to them, and forms to change them. */
import { quotedData } from '../../base/text/quotedData'
import { textForm } from '../screen/rawValues'
import type { ListedContact } from './listedContacts'

const NOTE_BRIEF = 280

/** Raw blocks, for `normalizeExperience`. */
export function contactScreen(listed: ListedContact, statusIds: string[]): unknown[] {
  const { contact, heading, label, tags, fit, score } = listed
  const facts = {
    Company: contact.company,
    Title: contact.title,
    Status: label,
    'Deal value': contact.deal_size,
    Email: contact.email,
    'Last contacted': contact.last_contacted,
    Tags: tags,
    Fit: [score, fit?.reasons.join('; ')].filter(Boolean).join(' — '),
  }
  const note = textForm(contact.notes || contact.source)
  const detail = {
    type: 'detail',
    title: heading,
    subtitle: contact.company,
    fields: Object.entries(facts).flatMap(([label, value]) => (textForm(value) ? { label, value } : [])),
    note,
    actions: actionsFor(listed, note),
  }
  const identifier = contact.email || contact.name
  if (!identifier) return [detail]

  // Keeps an older status selected, so that saving only the notes doesn't change it.
  const stored = textForm(contact.status).trim()
  const options = !stored || statusIds.includes(stored) ? statusIds : [stored, ...statusIds]
  return [
    detail,
    {
      type: 'form',
      title: 'Edit',
      submitLabel: 'Save changes',
      op: 'update',
      identifier,
      fields: [
        { name: 'status', label: 'Status', kind: 'select', options, value: stored || 'prospect' },
        {
          name: 'notes',
          label: 'Notes',
          kind: 'textarea',
          value: contact.notes ?? '',
          placeholder: 'Update the notes…',
        },
      ],
    },
    {
      type: 'form',
      title: 'Log a touch',
      submitLabel: 'Log it',
      op: 'log',
      identifier,
      fields: [
        {
          name: 'type',
          label: 'Type',
          kind: 'select',
          options: ['email', 'call', 'meeting', 'note'],
          value: 'note',
        },
        {
          name: 'summary',
          label: 'What happened',
          placeholder: 'Sent intro, booked a call…',
          required: true,
        },
      ],
    },
  ]
}

function actionsFor({ contact, status, label }: ListedContact, note: string) {
  const [name, email, company] = [textForm(contact.name), textForm(contact.email), textForm(contact.company)]
  const about = quotedData('The contact that is meant', {
    ...{ name, email, company, status, label },
    lastContacted: textForm(contact.last_contacted) || 'unknown',
    notes: note.replace(/\s+/g, ' ').slice(0, NOTE_BRIEF),
  })
  const nextMove = {
    label: "What's the next move?",
    prompt:
      'For this contact in my local CRM: give me the single highest-leverage next action and why, then log it with `python crm.py log`.',
    about,
  }
  if (!email) return [nextMove]
  const subject = new URLSearchParams({ subject: company ? `${company} — quick note` : 'quick note' })
  return [
    // Mail programs don't read a plus as a space.
    {
      label: `Email ${/\S+/.exec(name) ?? 'them'}`,
      email: `${email}?${`${subject}`.replaceAll('+', '%20')}`,
    },
    {
      label: 'Draft it for me',
      prompt: 'Draft a warm, specific email to this contact. Make it ready to send.',
      about,
    },
    nextMove,
  ]
}

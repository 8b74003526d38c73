/** The screen of the CRM on this computer, or what is shown while that can't be read. */
import type { AppExperience } from '../../../types'
import { lastTouch, parseDealValue, searchableTexts, tally } from '../../integrations/crm/contactFields'
import { contactMatchesFilter, mergeViews, type SavedList } from '../../integrations/crm/lists/savedList'
import type { LocalCrmData } from '../../integrations/crm/local/crmEngine'
import {
  CANONICAL_STATUSES,
  FUNNEL_IDS,
  STATUS_ACCENT,
  type StatusList,
  statusHeat,
  statusLabel,
} from '../../integrations/crm/statuses'
import { normalizeExperience } from '../screen/normalizeExperience'
import { commands, labelledSample, note, type Seed, seedBlock } from './blocks'
import { contactScreen } from './contactScreen'
import { type ListedContact, listContacts } from './listedContacts'

const ACCENT = '#ff7a59'
const MOST_ERRORS_SHOWN = 5
const FIT_COLUMN = { key: 'fit', label: 'Fit', kind: 'number', optional: true }
const CRM_TABLE_COLUMNS = [
  { key: 'name', label: 'Name', kind: 'text' },
  { key: 'company', label: 'Company', kind: 'text' },
  { key: 'status', label: 'Status', kind: 'status' },
  { key: 'value', label: 'Deal value', kind: 'number' },
  { key: 'last_touch', label: 'Last touch', kind: 'date' },
  { key: 'tags', label: 'Tags', kind: 'tags' },
]

/** Null without contacts. */
export function buildLocalCrmExperience(
  crm: LocalCrmData,
  seed: Seed,
  now = Date.now(),
): AppExperience | null {
  if (crm.contacts.length === 0) return null
  const repo = crm.repo.split(/[\\/]/).findLast(Boolean) ?? 'agent-crm'
  const statuses = crm.statuses ?? CANONICAL_STATUSES
  const statusIds = statuses.map(({ id }) => id)
  const contacts = listContacts(crm.contacts, statuses, crm.fit)
  const counts = tally(contacts.map(({ status }) => status))
  const funnel = FUNNEL_IDS.filter(id => statusIds.includes(id) && counts.has(id))
  const points = funnel.map(id => ({ label: statusLabel(id, statuses), value: counts.get(id) }))

  return normalizeExperience({
    entry: [
      { type: 'stat', label: 'Contacts', value: contacts.length, accent: ACCENT },
      { type: 'stat', label: 'Paying', value: counts.get('paying') ?? 0 },
      { type: 'stat', label: 'Partners', value: counts.get('partner') ?? 0 },
      note(
        `Live from your local ${repo} — ${contacts.length} real contacts, read straight from crm.py. No cloud, no OAuth.`,
        'success',
      ),
      {
        type: 'table',
        title: 'Contacts — click a row to open, edit, or log a touch',
        columns: contacts.some(({ fit }) => fit) ? [...CRM_TABLE_COLUMNS, FIT_COLUMN] : CRM_TABLE_COLUMNS,
        rows: contacts.map(rowOf),
        statuses: statuses.map(({ id, label }) => ({
          id,
          label,
          rank: statusHeat(id),
          accent: STATUS_ACCENT.get(id),
        })),
        views: resolveCrmViews(crm.views, contacts, statuses, now),
        sort: { by: 'status', dir: 'asc' },
        ask: {
          placeholder: 'Make a list… e.g. "replied in the last 2 weeks" or "tagged partner, gone quiet"',
        },
        note: `Saved lists live in ${repo}/views/*.json — write one by hand or have an agent drop one in, and it shows up here.`,
      },
      crm.viewErrors.length > 0 && skippedLists(crm.viewErrors),
      points.length > 1 && {
        type: 'chart',
        kind: 'bar',
        title: 'Pipeline by stage',
        caption: 'Your real funnel, by status — open a contact above to work a specific deal.',
        series: [{ name: 'Contacts', color: ACCENT, points }],
      },
      crmCommands(repo),
      addForm(statusIds),
      seedBlock(seed, 'agents'),
      note("evolve.py updates the CRM's strategy file; the whole CRM lives in a Git repo."),
    ],
    details: Object.fromEntries(contacts.map(listed => [listed.key, contactScreen(listed, statusIds)])),
  })
}

export const buildLocalCrmFallback = (seed: Seed): AppExperience =>
  normalizeExperience({
    entry: [
      note(
        "Couldn't read your local CRM. Point NUVRO_CRM_REPO at your agent-crm repo (the folder with crm.py + crm.db), or clone it next to this app.",
        'warn',
      ),
      commands('Get started', {
        'Help me set up my CRM':
          'I have a local agent-crm (one crm.py + a SQLite crm.db, self-improving via evolve.py). Help me locate or clone it and set NUVRO_CRM_REPO so this CRM app reads my real contacts.',
      }),
      ...labelledSample(seed, 'Sample below — this is placeholder until your real CRM is reachable.'),
      seedBlock(seed, 'agents'),
    ],
    details: seed?.details,
  })!

const rowOf = ({ contact, key, heading, status, label, tags, fit, score }: ListedContact) => ({
  id: key,
  status,
  cells: {
    name: heading,
    company: contact.company,
    status: label,
    value: contact.deal_size,
    last_touch: lastTouch(contact),
    tags,
    fit: score,
  },
  num: { value: parseDealValue(contact.deal_size), fit: fit?.score },
  sub: contact.title || (contact.name && contact.email),
  note: fit?.reasons.join(' · '),
  search: [...searchableTexts(contact), label].filter(Boolean).join(' '),
  accent: STATUS_ACCENT.get(status),
})

function resolveCrmViews(files: SavedList[], contacts: ListedContact[], statuses: StatusList, now: number) {
  const keysOf = (belongs: (listed: ListedContact) => unknown) =>
    contacts.filter(belongs).map(({ key }) => key)
  const saved = mergeViews(files).map(({ filter, ...list }) => ({
    ...list,
    rowIds: keysOf(({ contact }) => contactMatchesFilter(filter, contact, now, statuses)),
  }))
  const ranked = {
    slug: 'right-customers',
    name: 'Right customers',
    rowIds: keysOf(({ fit }) => fit),
    sort: { by: 'fit', dir: 'desc' },
    columns: ['name', 'company', 'status', 'value', 'fit'],
    showNotes: true,
    source: 'fit',
  }
  return ranked.rowIds.length > 0 ? [ranked, ...saved] : saved
}

const skippedLists = (errors: string[]) =>
  note(
    `Skipped saved list${errors.length > 1 ? 's' : ''} that didn't read as a list: ${errors.slice(0, MOST_ERRORS_SHOWN).join('; ')}. Fix the file and press Reload.`,
    'warn',
  )

const crmCommands = (repo: string) =>
  commands('Commands', {
    'Who should I follow up with?': `Use my local ${repo} CRM — run \`python crm.py prioritize\`, \`next-actions\`, and \`health\` — and tell me the contacts I should follow up with today, with a one-line reason for each. Use the real data.`,
    'Score & prioritize': `Run \`python crm.py prioritize\` on my local ${repo} CRM and summarize the top 10 contacts by score, each with the single next action to take.`,
    'Run the self-improvement loop': `Run one cycle of \`evolve.py\`, the go-to-market auto-research loop of my local ${repo} CRM: read the CRM state, \`strategy.md\` and past results, propose exactly one strategy change, and say what would be tested and the expected lift. Then keep the change if results are better and revert it if they are worse.`,
    'Sync to GitHub': `Commit and push my local ${repo} CRM repo to GitHub — \`git add -A\`, a clear commit message, \`git push\` — then summarize what changed.`,
    'Have the agent add a contact': `Add a new contact to my local ${repo} CRM with \`python crm.py add\`. Ask me for the name/company if you don't have it, enrich what you can from context, set a sensible status, and confirm the row you created.`,
  })

const addForm = (statusIds: string[]) => ({
  type: 'form',
  title: 'Add a contact',
  submitLabel: 'Add to CRM',
  op: 'add',
  note: 'Writes straight to your local crm.py — no cloud round-trip.',
  fields: [
    { name: 'name', label: 'Name', placeholder: 'Maya Lindqvist', required: true },
    { name: 'email', label: 'Email', kind: 'email', placeholder: 'maya@example.com' },
    { name: 'company', label: 'Company', placeholder: 'Acme' },
    { name: 'status', label: 'Status', kind: 'select', options: statusIds, value: 'prospect' },
    { name: 'notes', label: 'Notes', kind: 'textarea', placeholder: 'How you know them, next step…' },
  ],
})

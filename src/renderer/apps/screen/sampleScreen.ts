/** A screen with every kind of block, for the gallery, the tests and the bench. */
import { normalizeExperience } from '../../../lib/apps/screen/normalizeExperience'

const STATUSES = [
  { id: 'lead', label: 'Lead', rank: 1, accent: '#5aa9e6' },
  { id: 'talking', label: 'Talking', rank: 2, accent: '#f0a13a' },
  { id: 'won', label: 'Won', rank: 3, accent: '#34d399' },
]
const FIRST_NAMES = ['Ann', 'Bo', 'Cyrus', 'Dalia', 'Emil', 'Farah', 'Gus']
const LAST_NAMES = ['Okafor', 'Lindqvist', 'Marsh', 'Tanaka', 'Reyes', 'Novak', 'Adler', 'Bose', 'Quinn']

const points = (...values: number[]) => values.map((value, at) => ({ label: `Week ${at + 1}`, value }))

function contact(at: number) {
  const name = `${FIRST_NAMES[at % 7]} ${LAST_NAMES[at % 9]} ${at}`
  const { id, label } = STATUSES[at % 3]!
  const deal = at % 10 === 9 ? null : ((at * 7919) % 5003) * 10
  return {
    id: `c${at}`,
    status: id,
    sub: `contact${at}@example.com`,
    note: 'Asked for a quote.',
    num: { deal },
    cells: {
      name,
      status: label,
      deal: deal === null ? '' : `$${deal.toLocaleString('en')}`,
      tags: ['nursery, wholesale', 'market', ''][at % 3],
      last_touch: `2026-03-${10 + (at % 19)}`,
      fit: `${at % 100}`,
    },
  }
}

export const sampleScreen = (contacts: number) =>
  normalizeExperience({
    entry: [
      { type: 'note', tone: 'warn', text: 'Sample data.' },
      { type: 'stat', label: 'Contacts', value: contacts.toLocaleString('en') },
      { type: 'stat', label: 'Open deals', value: '$48,200' },
      { type: 'stat', label: 'Won this month', value: 12, accent: '#34b98a' },
      {
        type: 'table',
        title: 'Contacts',
        columns: [
          { key: 'name', label: 'Name' },
          { key: 'status', label: 'Status', kind: 'status' },
          { key: 'tags', label: 'Tags', kind: 'tags' },
          { key: 'last_touch', label: 'Last touch', kind: 'date' },
          { key: 'fit', label: 'Fit', kind: 'number', optional: true },
          { key: 'deal', label: 'Deal', kind: 'number' },
        ],
        rows: Array.from({ length: contacts }, (_, at) => contact(at)),
        statuses: STATUSES,
        views: [
          {
            slug: 'best',
            name: 'Best fit',
            rowIds: ['c0', 'c1'],
            columns: ['status', 'fit'],
            showNotes: true,
          },
        ],
        ask: { placeholder: 'Nurseries that we have not called this month' },
      },
      {
        type: 'actions',
        actions: [
          { label: 'Draft follow-ups', prompt: 'Draft the follow-ups.' },
          { label: 'Write to Ann', email: 'ann@example.com' },
        ],
      },
      {
        type: 'chart',
        kind: 'area',
        title: 'Replies',
        series: [
          { name: 'Mail', points: points(12, 18, 15, 27, 31, 44) },
          { name: 'Calls', points: points(4, 6, 11, 9, 14, 13) },
        ],
      },
      { type: 'gauge', label: 'Pipeline health', value: 79, caption: 'Two deals have gone quiet.' },
      { type: 'progress', label: 'Calls this week', value: 50, max: 200 },
      {
        type: 'list',
        title: 'Up next',
        items: [
          { id: 'c0', title: 'Call Ann', subtitle: 'About the spring order', meta: 'Today' },
          { id: 'x', title: 'Send the price list' },
        ],
      },
      {
        type: 'board',
        title: 'Deals',
        columns: STATUSES.map(({ label, accent }, at) => ({
          title: label,
          accent,
          items:
            at < 2
              ? [{ id: `d${at}`, title: 'Seedlings for May', subtitle: 'Marsh & Sons', meta: '$4,200' }]
              : [],
        })),
      },
      {
        type: 'agents',
        title: 'Team',
        members: [
          { id: 'r', name: 'Rue Park', role: 'Research', accent: '#5aa9e6', prompt: 'Find leads.' },
          { id: 's', name: 'Sage', role: 'Outreach', prompt: 'Write to the leads.' },
        ],
      },
      {
        type: 'form',
        title: 'Add a contact',
        op: 'add',
        fields: [
          { name: 'name', label: 'Name', required: true },
          { name: 'status', label: 'Status', kind: 'select', options: ['lead', 'won'], value: 'lead' },
          { name: 'notes', label: 'Notes', kind: 'textarea' },
        ],
      },
      {
        type: 'section',
        blocks: [
          { type: 'heading', text: 'How we sell' },
          { type: 'text', text: 'One call, one sample tray, one price.' },
          { type: 'html', html: '<blockquote>They came back for the <b>kale</b>.</blockquote>' },
          { type: 'video', title: 'The tour' },
        ],
      },
    ],
    details: {
      c0: [
        {
          type: 'detail',
          title: 'Okafor Nurseries',
          subtitle: 'Customer since 2024',
          fields: [{ label: 'Phone', value: '555 0100' }],
        },
        { type: 'list', items: [{ id: 'order', title: 'Spring order' }] },
      ],
      order: [{ type: 'text', text: 'Forty trays.' }],
    },
  })!

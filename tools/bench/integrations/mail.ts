import { createFileQueue } from '../../../src/lib/base/files/fileQueue'
import { createGoogleCaches } from '../../../src/lib/integrations/google/cache/googleCaches'
import { readableBody } from '../../../src/lib/integrations/mail/emailHtmlText'
import { INBOX_VIEW_QUERIES, normalizeInboxMessages } from '../../../src/lib/integrations/mail/inboxRows'
import type { Measure } from '../measurement'
import { callInPage } from '../pageModule'
import { withHome } from '../running'

/** Each text is repeated to 5 MB. A pattern that backtracks would take many seconds for one of them. */
const HOSTILE = [
  '<',
  '<a ',
  '<a href=x>',
  '<a href=x>y</a>',
  '<br',
  '<style></style>',
  '</p  ',
  ' ',
  '&#',
  '&amp;',
]

export const measure: Measure = async screen => {
  const { openings, keys } = await callInPage<Record<'openings' | 'keys', number[]>>(
    'test/page/bench/inbox.tsx',
    'measureInbox',
    screen,
  )
  const reads = await withHome(home => readSavedCopies(home, openings.length))
  const conversions: number[] = []
  for (const piece of HOSTILE) {
    const html = `<div>${piece.repeat(5_000_000 / piece.length)}x`
    conversions.push(await timed(() => readableBody(html)))
  }
  return [
    {
      name: 'Reading the saved inbox and drawing it',
      unit: 'ms',
      runs: openings.map((ms, run) => ms + reads[run]!),
      aim: 100,
    },
    { name: 'One key through 2,000 mails', unit: 'ms', runs: keys, aim: 16 },
    {
      name: 'The worst 5 MB of hostile HTML as text',
      unit: 'ms',
      runs: [Math.max(...conversions)],
      aim: 200,
    },
  ]
}

/** Reads mail from a cache in which every view is full. */
async function readSavedCopies(home: string, times: number): Promise<number[]> {
  const guard = { cacheOwner: async () => 'a'.repeat(64) }
  const { googleMailCache: cache } = createGoogleCaches({ home, guard, ...createFileQueue() })
  await cache.reconcile([{ account_id: 'default', products: { gmail: { connected: true } } }], () => true)
  const rows = Array.from({ length: 50 }, (_, id) => ({ id, snippet: 'word '.repeat(60) }))
  const listing = {
    messages: normalizeInboxMessages(rows, 50),
    total: 50,
    updatedAt: new Date().toISOString(),
  }
  for (const view of Object.keys(INBOX_VIEW_QUERIES)) await cache.write(view, listing, 'default')
  if (!(await cache.read('inbox', 'default'))) throw new Error('Nothing was saved.')
  const reads: number[] = []
  while (reads.length < times) reads.push(await timed(() => cache.read('inbox', 'default')))
  return reads
}

async function timed(work: () => unknown): Promise<number> {
  const startedAt = performance.now()
  await work()
  return performance.now() - startedAt
}

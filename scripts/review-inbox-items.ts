/** Prints the decisions that wait in a project, with what is allowed for each right now. */
import { resolve } from 'node:path'
import { buildCompanyShapeStatus } from '../src/lib/companyShape/packet/buildStatus'
import { withLiveAuthority } from '../src/lib/tasks/review/liveAuthority'
import { readProjectReviewInboxItems } from '../src/lib/tasks/review/reviewInbox'
import { runScript } from './lib/runScript'

const USAGE = `Usage: scripts/review-inbox-items [--project <path>] [--status <status|all|approval-referenceable>] [--no-live-authority]

Reads nuvro/features/review-inbox/items/*.md and emits a JSON source model with live company-shape authority by default.`

runScript({ strict: false }, async ({ args }) => {
  if (args.includes('--help') || args.includes('-h')) return void console.log(USAGE)
  const after = (flag: string) => args.includes(flag) && args[args.indexOf(flag) + 1]
  const root = resolve(after('--project') || '.')
  const listing = await readProjectReviewInboxItems(root, after('--status') || 'all')
  const isPlain = args.includes('--no-live-authority')
  console.log(
    JSON.stringify(
      isPlain ? listing : await withLiveAuthority(root, listing, { buildCompanyShapeStatus }),
      null,
      2,
    ),
  )
})

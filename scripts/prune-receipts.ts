/** `prune-receipts [--keep <n>] [--keep-days <n>] [--apply]`: rotates the application folder's own runs folder. */
import { createGit } from '../src/lib/base/process/git'
import { KEEP_DAYS, KEEP_PER_KIND, pruneReceipts } from '../src/lib/teamHub/loop/pruneReceipts'
import { readHubArguments } from './lib/hubScript'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args, appPath }) => {
  const { has, number } = readHubArguments(args)
  const apply = has('--apply')
  const keepPerKind = Math.max(0, number('--keep', KEEP_PER_KIND))
  const keepDays = Math.max(0, number('--keep-days', KEEP_DAYS))
  const git = createGit(() => process.env)
  const report = await pruneReceipts({ repoRoot: appPath, git, apply, keepPerKind, keepDays })

  const { considered, kinds, bytes, trackedKept, error } = report
  const [verb, count] = apply ? ['DELETED', report.deleted] : ['WOULD DELETE', report.planned]
  const size = (bytes / 2 ** 20).toFixed(1)
  if (error) console.error(`prune-receipts: ${error}, so all of them stay.`)
  console.log(
    `prune-receipts: ${considered} receipts across ${kinds} kinds; keep last ${keepPerKind}/kind + < ${keepDays}d.`,
  )
  console.log(
    `${verb} ${count} receipts (${size} MB); kept ${considered - count} + ${trackedKept} git-tracked.`,
  )
  if (!apply) console.log('Dry run. Re-run with --apply to rotate.')
  return 0
})

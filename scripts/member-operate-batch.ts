/** `member-operate-batch [--execute --confirm-autonomy-policy] [--seek-work]`: a tick for several members. See `--help`. */
import { appendFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { batchCommand } from '../src/lib/memberRuns/batch/batchCommand'
import { runScript } from './lib/runScript'

runScript({ strict: false }, ({ args, appPath }) =>
  batchCommand({ args, env: process.env, cwd: process.cwd(), appPath }, console.log).catch(async error => {
    const stack = error?.stack ?? String(error)
    console.error(stack)
    // The team's loop discards what a batch prints.
    const log = join(tmpdir(), 'member-operate-batch-errors.log')
    await appendFile(log, `${stack}\n`, { mode: 0o600 }).catch(() => {})
    return 1
  }),
)

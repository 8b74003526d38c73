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
    await appendFile(join(tmpdir(), 'member-operate-batch-errors.log'), `${stack}\n`).catch(() => {})
    return 1
  }),
)

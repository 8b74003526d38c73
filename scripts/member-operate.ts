/** `member-operate <slug> [--execute --confirm-autonomy-policy] [--json]`: one tick of one team member. See `--help`. */
import { homedir } from 'node:os'
import { operateCommand } from '../src/lib/memberRuns/tick/command/operateCommand'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args, appPath, catchStop }) => {
  const place = { env: process.env, cwd: process.cwd(), home: homedir(), appPath }
  return operateCommand({ ...place, args, stop: catchStop() }).catch(error => {
    console.error(error?.stack ?? error)
    return 1
  })
})

/**
 * `team-hub-loop-runner [--project <path>] [--limit <n>] [--now <time>] [--let-rest] [--execute --confirm-autonomy-policy]`:
 * one pass of the team's loop. Without `--execute` it only writes down what it would do. With `--let-rest` it leaves out
 * missions that have lately failed.
 */
import { messageOf } from '../src/lib/base/errors'
import { PASS_BUDGET_MS, PASS_STARTED_AT } from '../src/lib/teamHub/hubLoop'
import { RUNNER, runPass } from '../src/lib/teamHub/loop/runner/runPass'
import { createScriptHost, positiveWholeNumber, type ScriptHost } from '../src/lib/teamHub/loop/scriptHost'
import {
  readHubArguments,
  requireAutonomyConfirmation,
  requireTrust,
  tellFailure,
  tidyRuns,
} from './lib/hubScript'
import { passThrough } from './lib/passThrough'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args, machine, appPath }) => {
  const { [PASS_STARTED_AT]: started = String(Date.now()), ...env } = process.env
  const host = createScriptHost(appPath, env)
  const given = readHubArguments(args)
  const { projectPath, execute, mode, autonomyConfirmed } = given
  if (execute && machine.platform === 'darwin' && host.env.NUVRO_BACKGROUND_CLI_ONLY !== '1')
    return runIsolated(args, host, started)

  const startedAt = Number(started)
  const budgetMs = positiveWholeNumber(host.env.TEAM_HUB_LOOP_RUNNER_BUDGET_MS, PASS_BUDGET_MS)
  try {
    requireAutonomyConfirmation(given)
    await requireTrust(given)
    const limit = Math.max(1, Math.floor(given.number('--limit', 1)))
    const letsRest = given.has('--let-rest')
    const options = { projectPath, execute, autonomyConfirmed, limit, letsRest, now: given.text('--now') }
    console.log(JSON.stringify(await runPass({ ...options, startedAt, budgetMs }, host)))
    await tidyRuns(given)
  } catch (error) {
    const time = { budget_ms: budgetMs, elapsed_ms: Date.now() - startedAt }
    return tellFailure(given, RUNNER, error, { mode, ...time, deferred_count: 0, deferredActions: [] })
  }
})

/** Even a pass started by hand acts only inside the isolation profile. */
async function runIsolated(args: string[], { scriptWords }: ScriptHost, started: string): Promise<number> {
  const words = scriptWords('run-background-cli', scriptWords(RUNNER, args))
  const { status } = await passThrough(words, { ...process.env, [PASS_STARTED_AT]: started }).catch(error => {
    throw new Error(`Background CLI isolation failed: ${messageOf(error)}`)
  })
  return status ?? 1
}

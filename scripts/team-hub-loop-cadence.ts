/**
 * `team-hub-loop-cadence [--once | --ticks <n> | --infinity] [--interval-minutes <m>] [--keep-going] [--ignore-pause]
 * [--wake-resting] [--maintain-company-shape-proof [--company-shape-status-fixture <file>]]`, and the options of `team-hub-loop-runner`:
 * runs the team's loop tick after tick.
 */
import { CADENCE, type CadenceOptions, childEnv, runCadence } from '../src/lib/teamHub/loop/cadence/cadence'
import { createScriptHost } from '../src/lib/teamHub/loop/scriptHost'
import {
  type HubArguments,
  readHubArguments,
  requireAutonomyConfirmation,
  requireTrust,
  tellFailure,
  tidyRuns,
} from './lib/hubScript'
import { runScript } from './lib/runScript'

const USUAL_INTERVAL_MINUTES = 15

runScript({ strict: false }, async ({ args, appPath }) => {
  const given = readHubArguments(args)
  try {
    requireAutonomyConfirmation(given)
    await requireTrust(given)
    const host = createScriptHost(appPath, childEnv(process.env))
    const summary = await runCadence(optionsOf(given), { host })
    console.log(JSON.stringify(summary))
    await tidyRuns(given)
    return summary.ok ? 0 : 1
  } catch (error) {
    return tellFailure(given, CADENCE, error, { mode: given.mode })
  }
})

function optionsOf(given: HubArguments): CadenceOptions {
  const { has, text, number, projectPath, execute, autonomyConfirmed } = given
  const isEndless = has('--infinity') && !has('--once')
  const ticks = has('--once') ? 1 : Math.max(1, Math.ceil(number('--ticks', 1)))
  const interval = Math.max(0, Number(text('--interval-minutes') ?? USUAL_INTERVAL_MINUTES) || 0)
  return {
    projectPath,
    execute,
    autonomyConfirmed,
    limit: Math.max(1, number('--limit', 1)),
    now: text('--now'),
    ticks: isEndless ? Infinity : ticks,
    // An endless run always pauses between ticks, and survives a failed one.
    intervalMinutes: isEndless ? interval || USUAL_INTERVAL_MINUTES : interval,
    stopOnFail: !isEndless && !has('--keep-going'),
    letsRest: !has('--wake-resting'),
    ignorePause: has('--ignore-pause'),
    maintainsCompanyShape:
      has('--maintain-company-shape-proof') || process.env.TEAM_HUB_MAINTAIN_COMPANY_SHAPE_PROOF === '1',
    companyShapeStatusFixture: text('--company-shape-status-fixture') ?? null,
  }
}

/** The pains for which each row is one step and tells whether it has failed. */
import { textOf } from '../../base/json/fields'
import { sanitize } from '../finder/sanitize'
import { type Detector, OWNERS } from './detector'
import { counted, examplesOf, timesOf } from './evidence'

export const detectAcp: Detector = ({ rowsOf }) => {
  const rows = rowsOf('acp_phase')
  const bad = rows.filter(({ ok, failure }) => ok === false || failure)
  const combos = counted(bad, row => `${sanitize(row.phase, 30)}/${sanitize(row.failure || 'failed', 30)}`, 3)
  return [
    {
      id: 'acp.phase_failed',
      title: 'Engine session setup steps fail',
      owner: OWNERS.engine,
      events: bad.length,
      opportunities: rows.length,
      impact: 0.5,
      basis: 'setup step failed; the turn may recover on retry',
      times: timesOf(bad),
      evidence: { failed: bad.length, steps: rows.length, combos },
      guard: {
        name: 'setup steps that succeed',
        value: { steps: rows.length, ok: rows.length - bad.length },
        rule: 'step count must not drop',
      },
      firstCheck:
        'Check the configure_model rpc_error rows against the engine versions in acp_session_ready.',
      source: 'telemetry.jsonl acp_phase',
    },
  ]
}

export const detectUpdater: Detector = ({ rowsOf }) => {
  const rows = rowsOf('updater_state').filter(({ error }) => !/disabled in development/i.test(textOf(error)))
  const bad = rows.filter(({ error }) => error)
  const errors = bad.map(({ error }) => error)
  return [
    {
      id: 'updater.errors',
      title: 'Auto-update checks fail',
      owner: OWNERS.updater,
      events: bad.length,
      opportunities: rows.length,
      impact: 0.3,
      basis: 'background check; people see it only when stuck on an old version',
      times: timesOf(bad),
      evidence: {
        failed: bad.length,
        checks: rows.length,
        examples: examplesOf(errors, { longest: 60, most: 2 }),
      },
      guard: {
        name: 'update checks recorded',
        value: { checks: rows.length },
        rule: 'checks must keep running',
      },
      firstCheck:
        'Verify the public update feed still serves the latest version, then check whether the errors are network changes on the laptop.',
      source: 'telemetry.jsonl updater_state',
    },
  ]
}

export const detectRegistry: Detector = ({ rowsOf }) => {
  const bad = rowsOf('acp_registry_cache_load_failed')
  const errors = bad.map(({ error }) => textOf(error).split(',', 1)[0])
  return [
    {
      id: 'acp.registry_cache_missing',
      title: 'Engine registry cache file is missing at startup',
      owner: OWNERS.engine,
      events: bad.length,
      opportunities: null,
      impact: 0.2,
      basis: 'falls back to defaults; usually dev builds',
      times: timesOf(bad),
      evidence: { failed: bad.length, examples: examplesOf(errors, { longest: 40, most: 1 }) },
      guard: {
        name: 'registry load attempts',
        value: { attempts: bad.length },
        rule: 'the loader must still try and report',
      },
      firstCheck: 'Check whether the cache path exists in a fresh checkout and in a packaged build.',
      source: 'telemetry.jsonl acp_registry_cache_load_failed',
    },
  ]
}

export const detectBrowser: Detector = ({ rowsOf }) => {
  const rows = rowsOf('browser_navigate', 'browser_open_tab', 'browser_agent_tool')
  const bad = rows.filter(({ ok }) => ok === false)
  return [
    {
      id: 'browser.actions_fail',
      title: 'In-app browser actions fail',
      owner: OWNERS.browser,
      events: bad.length,
      opportunities: rows.length,
      impact: 0.6,
      basis: 'the page or agent step did not happen',
      times: timesOf(bad),
      evidence: { failed: bad.length, actions: rows.length, kinds: counted(bad, ({ kind }) => kind) },
      guard: {
        name: 'browser actions that succeed',
        value: { actions: rows.length, ok: rows.length - bad.length },
        rule: 'action count must not drop',
      },
      firstCheck:
        'Open the failing browser rows and compare their timestamps with the browser-dev tick logs.',
      source: 'telemetry.jsonl browser_*',
    },
  ]
}

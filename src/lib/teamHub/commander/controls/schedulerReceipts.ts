/** The answers to the commands for the always-on scheduler. */
import type { TeamHubLaunchAgentStatus as Status } from '../../../../types'
import { facts, receiptCard, shortError, shortPath } from './receiptCard'
import { schedulerCommand } from './schedulerCommand'

type ActiveProject = { path?: string } | undefined

/** How often a scheduler ticks that the Commander has installed. */
export const INSTALLED_INTERVAL_MINUTES = 4

export function alwaysOnStatusReceipt(status: Status, project: ActiveProject): string {
  const card = { intro: 'Always-on loop status.', action: 'checked LaunchAgent status' }
  const { ok, installed, loaded, error } = status
  if (!ok)
    return receiptCard({
      ...card,
      state: 'status unavailable',
      next: `repair LaunchAgent status reader: ${shortError(error)}`,
      proof: error || 'LaunchAgent status unavailable',
      decision: 'stop',
    })

  const interval = status.intervalMinutes ?? 0
  const cadence = status.latestCadenceIntervalMinutes ?? 0
  const mismatch =
    Boolean(installed || loaded) && interval > 0 && cadence > 0 && Math.abs(interval - cadence) > 0.001
  const stale = status.staleWorkerLaunchAgentCount ?? 0
  const proof = facts({
    ...agentFacts('Status', status, { withExecute: true }),
    ...(stale > 0 && { 'Stale workers': stale, 'Cleanup command': 'approve always-on cleanup' }),
    'Latest cadence': shortPath(status.latestCadenceReceiptPath),
    'Cadence interval': cadence > 0 ? cadence : undefined,
    ...(status.latestCadenceReceiptPath && {
      Executed: status.latestCadenceExecutedCount ?? 0,
      Runnable: status.latestCadenceRunnableCount ?? 0,
    }),
    Runner: shortPath(status.latestHeartbeatReceiptPath),
    'Latest blocker': status.latestHeartbeatBlocker
      ?.trim()
      .replace(/[.!?]+$/, '')
      .slice(0, 180),
    ...(mismatch && { 'Interval mismatch': `scheduler ${interval}, cadence ${cadence}` }),
  })
  return receiptCard({
    ...card,
    state: loaded ? 'always-on loaded' : installed ? 'installed but not loaded' : 'not installed',
    next: stepAfterStatus(status, mismatch, project),
    proof,
    decision: loaded && !mismatch && stale === 0 ? 'next' : 'ask',
  })
}

function stepAfterStatus(status: Status, mismatch: boolean, project: ActiveProject): string {
  const { installed, loaded, intervalMinutes, limit } = status
  if (mismatch)
    return `${loaded ? 'approve always-on unload, then ' : ''}approve always-on install, then approve always-on load to refresh cadence args`
  if (loaded)
    return `cadence is loaded; interval ${intervalMinutes ?? 15} minutes, limit ${limit ?? 3}; approve always-on unload to stop`
  return (
    copyStep(installed ? 'load' : 'install', project) ??
    'select a local project before installing always-on cadence'
  )
}

const copyStep = (step: 'install' | 'load', project: ActiveProject) =>
  project?.path
    ? `copy/run ${step} command when ready: \`${schedulerCommand(step, project.path)}\``
    : undefined

export function alwaysOnInstallReceipt(answer: Status, project: ActiveProject): string {
  const { ok, installed, loaded, error } = answer
  const isDone = ok && installed
  const state = installed ? (loaded ? 'installed and loaded' : 'installed, not loaded') : 'not installed'
  return receiptCard({
    intro: 'Always-on install.',
    action: isDone ? 'installed LaunchAgent' : 'install failed',
    state: ok ? state : 'install failed',
    next: isDone
      ? (copyStep('load', project) ??
        'run always-on status to inspect; load remains a separate approval boundary')
      : 'repair install proof before loading always-on cadence',
    proof: ok
      ? facts({ ...agentFacts('Install', answer, { withExecute: true }), 'Launchctl load': 'not run' })
      : error || 'LaunchAgent install failed',
    decision: isDone ? 'ask' : 'stop',
  })
}

export function alwaysOnLoadReceipt(answer: Status): string {
  const { ok, loaded, intervalMinutes, limit, error } = answer
  const isDone = ok && loaded
  return receiptCard({
    intro: 'Always-on load.',
    action: isDone ? 'loaded LaunchAgent' : 'load failed',
    state: isDone ? 'always-on loaded' : 'load failed',
    next: isDone
      ? `run always-on status to inspect; cadence interval ${intervalMinutes ?? INSTALLED_INTERVAL_MINUTES} minutes, limit ${limit ?? 3}`
      : 'repair load proof before trusting always-on cadence',
    proof: ok ? facts(agentFacts('Load', answer)) : error || 'LaunchAgent load failed',
    decision: isDone ? 'next' : 'stop',
  })
}

export function alwaysOnUnloadReceipt(answer: Status): string {
  const isDone = answer.ok && !answer.loaded
  return receiptCard({
    intro: 'Always-on unload.',
    action: isDone ? 'unloaded LaunchAgent' : 'unload failed',
    state: isDone ? 'always-on unloaded' : 'unload failed',
    next: isDone
      ? 'safe to wait; approve always-on load when ready to resume'
      : 'repair unload proof before trusting always-on cadence',
    proof: answer.ok ? facts(agentFacts('Unload', answer)) : answer.error || 'LaunchAgent unload failed',
    decision: isDone ? 'wait' : 'stop',
  })
}

export function alwaysOnCleanupReceipt(answer: Status): string {
  const { ok, removedStaleWorkerLaunchAgentCount: removed = 0 } = answer
  const proof = facts({
    'Cleanup receipt': shortPath(answer.receiptPath),
    Found: answer.staleWorkerLaunchAgentCountBefore ?? removed,
    Removed: removed,
    Failed: answer.failedStaleWorkerLaunchAgentCount ?? 0,
    Remaining: answer.staleWorkerLaunchAgentCount ?? 0,
  })
  return receiptCard({
    intro: 'Always-on cleanup.',
    action: ok ? 'cleaned stale worker LaunchAgents' : 'cleanup failed',
    state: ok ? 'cleanup checked' : 'cleanup failed',
    next: ok
      ? 'run always-on status to verify the scheduler surface'
      : 'repair cleanup proof before removing more scheduler state',
    proof: ok ? proof : answer.error || 'stale worker cleanup failed',
    decision: ok ? 'next' : 'stop',
  })
}

const agentFacts = (step: string, status: Status, { withExecute = false } = {}) => ({
  [`${step} receipt`]: shortPath(status.receiptPath),
  Label: status.label,
  Installed: Boolean(status.installed),
  Loaded: Boolean(status.loaded),
  ...(withExecute && { Execute: Boolean(status.execute) }),
  RunAtLoad: Boolean(status.runAtLoad),
  ...(status.note && { Note: status.note }),
})

/** What a project's loop is doing, in a sentence or on the clipboard. */

import { basename } from 'node:path'
import { listOf } from '../../../base/json/fields'
import { pluralize } from '../../../base/text/pluralize'
import { readJsonStrict } from '../../../projects/ownFiles'
import { readTeamLoopPulse } from '../../../teamHub/activity/loopPulse'
import {
  normalizeTeamCommanderSupervisorPayload,
  teamCommanderSupervisorPath,
} from '../../../teamHub/loop/commanderSupervisor'
import { readTeamHubLoopControl } from '../../../teamHub/loop/control/pauseSwitch'
import { passOutcome } from '../../../teamHub/loop/passOutcome'
import { latestTeamHubReceipt } from '../../../teamHub/loop/receipts'
import { joinParts } from '../../../teamHub/model/shared/text'
import type { Desktop } from '../desktop'
import { type Done, fail } from '../outcome'
import { cleanText, compactVoiceText, joinLines } from '../words'
import { knownProject, relativeVoiceReceiptPath, type TeamLoop } from './teamLoop'

export async function getVoiceOrchestrationStatus(loop: TeamLoop, projectPath: unknown) {
  const root = await knownProject(loop, projectPath, 'checking orchestration status')
  const [control, duration, stored, runner, cadence] = await Promise.all([
    readTeamHubLoopControl(root),
    loop.durationRuns.readTeamHubDurationStatus(root),
    readJsonStrict(teamCommanderSupervisorPath(root)),
    latestTeamHubReceipt(root, 'team-hub-loop-runner'),
    latestTeamHubReceipt(root, 'team-hub-loop-cadence'),
  ])
  const supervisor = normalizeTeamCommanderSupervisorPayload(stored.ok ? stored.json : null, basename(root))
  const { nextDecision = 'idle', activeChild = null } = supervisor ?? {}
  const loopState = control.paused ? 'paused' : duration.running ? 'duration running' : 'ready'
  const held = listOf(runner?.payload.skipped).length
  const sentences = [
    `Orchestrator is ${loopState}; next decision ${nextDecision}.`,
    activeChild ? `Active child ${activeChild.taskRef}: ${workOf(activeChild)}.` : '',
    held > 0 ? `Latest heartbeat has ${pluralize(held, 'held lane')}.` : '',
  ]
  return {
    message: cleanText(sentences.join(' ')),
    observed: {
      projectPath: root,
      loopState,
      paused: control.paused,
      pauseReason: control.reason,
      durationRunning: duration.running,
      durationPid: 'pid' in duration ? duration.pid : null,
      nextDecision,
      activeChild,
      latestRunnerReceiptPath: relativeVoiceReceiptPath(root, runner?.receiptPath),
      latestRunnerOk: runner && passOutcome(runner.payload).kind !== 'failed',
      latestRunnerBlockedCount: held,
      latestCadenceReceiptPath: relativeVoiceReceiptPath(root, cadence?.receiptPath),
      latestCadenceOk: cadence?.payload.ok ?? null,
    },
  }
}

export async function getVoiceAlwaysOnOrchestrationStatus(loop: TeamLoop, projectPath: unknown) {
  const root = await knownProject(loop, projectPath, 'checking always-on orchestration')
  const agent = await loop.boundedRuns.launchAgent.status(root)
  if (!agent.ok && agent.error) fail(agent.error, { ...agent })
  const { installed, loaded = false, execute = false, latestHeartbeatBlocker: blocker = null } = agent
  const state = `${loaded ? 'loaded' : 'installed but not loaded'}${execute ? ' and configured to execute' : ''}`
  return {
    message: `Always-on orchestration is ${installed ? state : 'not installed'}.${blocker ? ` Latest heartbeat blocker: ${blocker}` : ''}`,
    observed: {
      projectPath: root,
      installed,
      loaded,
      execute,
      intervalMinutes: agent.intervalMinutes ?? null,
      limit: agent.limit ?? null,
      label: agent.label,
      plistPath: agent.plistPath,
      staleWorkerLaunchAgentCount: agent.staleWorkerLaunchAgentCount ?? 0,
      latestCadenceReceiptPath: relativeVoiceReceiptPath(root, agent.latestCadenceReceiptPath),
      latestCadenceOk: agent.latestCadenceOk ?? null,
      latestCadenceRunnableCount: agent.latestCadenceRunnableCount ?? 0,
      latestCadenceExecutedCount: agent.latestCadenceExecutedCount ?? 0,
      latestHeartbeatReceiptPath: relativeVoiceReceiptPath(root, agent.latestHeartbeatReceiptPath),
      latestHeartbeatBlockedCount: agent.latestHeartbeatBlockedCount ?? 0,
      latestHeartbeatBlocker: blocker,
    },
  }
}

export async function getVoiceOrchestrationDurationStatus(loop: TeamLoop, projectPath: unknown) {
  const root = await knownProject(loop, projectPath, 'checking timed orchestration')
  const run = await loop.durationRuns.readTeamHubDurationStatus(root)
  if (!('minutes' in run))
    return { message: 'No timed orchestration loop is recorded.', observed: { found: false, running: false } }
  const { running, infinite, minutes, intervalMinutes, ticks, pid, cadenceExecutedCount } = run
  const span = infinite ? 'until you stop it' : `for ${pluralize(minutes, 'minute')}`
  const { lastTickAt, reason } = await readTeamLoopPulse(root)
  return {
    message: running
      ? joinParts([`Timed orchestration is running ${span}.`, lastTickAt && reason], ' ')
      : 'Timed orchestration is not running.',
    observed: {
      projectPath: root,
      found: true,
      running,
      minutes,
      intervalMinutes,
      ticks,
      pid,
      receiptPath: relativeVoiceReceiptPath(root, run.receiptPath),
      cadenceReceiptPath: relativeVoiceReceiptPath(root, run.cadenceReceiptPath),
      cadenceExecutedCount,
    },
  }
}

export async function copyVoiceOrchestrationContext(
  loop: TeamLoop,
  { clipboard }: Desktop,
  projectPath: unknown,
): Promise<Done> {
  const root = await knownProject(loop, projectPath, 'copying orchestration context')
  const withoutItsLine = () => undefined
  const [{ observed: status }, agent, timed] = await Promise.all([
    getVoiceOrchestrationStatus(loop, root),
    getVoiceAlwaysOnOrchestrationStatus(loop, root).then(({ observed }) => observed, withoutItsLine),
    getVoiceOrchestrationDurationStatus(loop, root).then(({ observed }) => observed, withoutItsLine),
  ])
  const { loopState, nextDecision, activeChild, latestRunnerReceiptPath } = status
  const heartbeat = status.latestRunnerOk === false ? 'failed' : 'ok'
  const agentState = agent?.loaded ? 'loaded' : agent?.installed ? 'installed' : 'not installed'
  const lines = [
    `Project: ${basename(root)}`,
    `Loop: ${loopState}`,
    `Next decision: ${nextDecision}`,
    activeChild && `Active child: ${activeChild.taskRef} - ${workOf(activeChild)}`,
    latestRunnerReceiptPath &&
      `Latest heartbeat: ${heartbeat}; blocked lanes ${status.latestRunnerBlockedCount}; ${latestRunnerReceiptPath}`,
    timed &&
      `Timed loop: ${timed.running ? 'running' : 'not running'}${timed.receiptPath ? `; ${timed.receiptPath}` : ''}`,
    agent &&
      `Always-on: ${agentState}${agent.latestHeartbeatBlocker ? `; blocker ${agent.latestHeartbeatBlocker}` : ''}`,
  ]
  const text = joinLines(
    lines.map(line => compactVoiceText(line, 240)),
    1000,
  )
  await clipboard.writeText(text)
  return {
    message: 'Copied orchestration context.',
    observed: {
      projectPath: root,
      characterCount: text.length,
      loopState,
      nextDecision,
      latestRunnerReceiptPath,
      durationRunning: status.durationRunning,
      alwaysOnInstalled: agent?.installed ?? false,
      alwaysOnLoaded: agent?.loaded ?? false,
    },
  }
}

const workOf = ({ work, state }: { work: string; state: string }) => work || state || 'work in progress'

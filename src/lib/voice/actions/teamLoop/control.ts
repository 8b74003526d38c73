/** Runs, stops and pauses a project's loop, within narrower bounds than its own controls have. */

import { type Fields, firstText, listOf, recordOf, textOf } from '../../../base/json/fields'
import { clampInteger } from '../../../base/text/clampInteger'
import { pluralize } from '../../../base/text/pluralize'
import { autonomyPolicyRequiredResult } from '../../../security/confirmations'
import { readTeamHubDurationState } from '../../../teamHub/loop/control/durationRecord'
import { modeOf } from '../../../teamHub/loop/control/loopRequest'
import { passOutcome } from '../../../teamHub/loop/passOutcome'
import { ActionRefusal, type Done, fail } from '../outcome'
import { compactVoiceText } from '../words'
import { getVoiceOrchestrationDurationStatus } from './status'
import { knownProject, relativeVoiceReceiptPath, type TeamLoop } from './teamLoop'

const source = 'voice-desktop-action'

export async function runVoiceOrchestrationOnce(loop: TeamLoop, payload: Fields): Promise<Done> {
  const root = await knownProject(loop, payload.projectPath, 'running orchestration')
  const [execute, limit] = [payload.execute === true, clampInteger(payload.limit, 1, 5, 1)]
  if (execute) requireConfirmation(loop, payload)
  const result = succeeded(await loop.boundedRuns.runOnce(root, { execute, limit }))

  const [selectedCount, executedCount] = [countOf(result.selectedCount), countOf(result.executedCount)]
  const [firstAction = null] = listOf(result.actions)
  const title = compactVoiceText(firstText(recordOf(firstAction), ['title', 'commandText', 'kind']), 160)
  const heartbeat =
    limit === 1 ? 'one orchestration heartbeat' : `orchestration heartbeat for up to ${limit} lanes`
  const sentence = execute
    ? `Ran ${heartbeat}. ${executedWords(result, executedCount)}`
    : `Checked ${heartbeat}. Selected ${pluralize(selectedCount, 'lane')} without executing.`
  const [mode, receiptPath] = [modeOf({ execute }), relativeVoiceReceiptPath(root, result.receiptPath)]
  return {
    ...result,
    message: title ? `${sentence} Next: ${title}.` : sentence,
    mode,
    observed: { projectPath: root, mode, limit, selectedCount, executedCount, receiptPath, firstAction },
  }
}

export async function runVoiceOrchestrationGoalBudget(loop: TeamLoop, payload: Fields): Promise<Done> {
  const root = await knownProject(loop, payload.projectPath, 'running orchestration goals')
  const execute = payload.execute === true
  const budget = {
    ticks: clampInteger(payload.ticks, 1, 5, 1),
    limit: clampInteger(payload.limit, 1, 3, 1),
    intervalMinutes: 0,
  }
  if (execute) requireConfirmation(loop, payload)
  const result = succeeded(await loop.boundedRuns.runCadence(root, { execute, ...budget }))

  const [runnableCount, executedCount] = [countOf(result.runnableCount), countOf(result.executedCount)]
  const what = `bounded orchestration budget for ${pluralize(budget.ticks, 'goal')}`
  const [mode, receiptPath] = [modeOf({ execute }), relativeVoiceReceiptPath(root, result.receiptPath)]
  return {
    ...result,
    message: execute
      ? `Ran ${what}. ${executedWords(result, executedCount)}`
      : `Previewed ${what}. ${pluralize(runnableCount, 'runnable lane')} found.`,
    mode,
    observed: { projectPath: root, mode, ...budget, runnableCount, executedCount, receiptPath },
  }
}

/** Even a dry run needs the confirmation, as it goes on by itself. */
export async function runVoiceOrchestrationDuration(loop: TeamLoop, payload: Fields): Promise<Done> {
  const root = await knownProject(loop, payload.projectPath, 'running timed orchestration')
  requireConfirmation(loop, payload)
  const request = {
    execute: payload.execute === true,
    limit: 1,
    minutes: payload.minutes,
    intervalMinutes: payload.intervalMinutes,
  }
  // In a paused loop the run would end before its first pass.
  if (request.execute && (await loop.pauseSwitch.status(root)).paused) {
    await loop.pauseSwitch.change(root, { action: 'resume', actor: 'voice' }, source)
    // Whoever asks for some minutes doesn't want the endless loop back that they had paused.
    loop.durationRuns.keepOff(root)
  }
  const started = await loop.durationRuns.startTeamHubDurationRun(root, request, source)
  if (!('mode' in started)) {
    const { pid, startedAt, receiptPath } = (await readTeamHubDurationState(root)) ?? {}
    fail(started.error, {
      observed: {
        projectPath: root,
        pid,
        startedAt,
        receiptPath: relativeVoiceReceiptPath(root, receiptPath),
      },
    })
  }
  const { mode, minutes, ticks, intervalMinutes, pid, receiptPath, cadenceReceiptPath, executedCount } =
    succeeded(started)
  return {
    message: `Started timed orchestration for ${pluralize(countOf(minutes), 'minute')}.`,
    mode,
    observed: {
      projectPath: root,
      minutes,
      ticks,
      intervalMinutes,
      pid,
      receiptPath: relativeVoiceReceiptPath(root, receiptPath),
      cadenceReceiptPath: relativeVoiceReceiptPath(root, cadenceReceiptPath),
      executedCount,
    },
  }
}

export async function controlVoiceOrchestrationDuration(
  loop: TeamLoop,
  { projectPath, action: asked }: Fields,
): Promise<Done> {
  const action = asked === 'stop' ? 'stop' : 'status'
  const work = action === 'stop' ? stopVoiceOrchestrationDuration : getVoiceOrchestrationDurationStatus
  try {
    return { ...(await work(loop, projectPath)), action }
  } catch (failure) {
    if (failure instanceof ActionRefusal) failure.facts.action = action
    throw failure
  }
}

async function stopVoiceOrchestrationDuration(loop: TeamLoop, projectPath: unknown): Promise<Done> {
  const root = await knownProject(loop, projectPath, 'stopping timed orchestration')
  const result = succeeded(await loop.durationRuns.stopTeamHubDurationRun(root, source))
  const { found, stopped, runningBefore = false, pid, signal } = result
  if (!found && !stopped)
    return {
      message: 'No timed orchestration loop was recorded.',
      observed: { found, stopped, runningBefore },
    }
  return {
    message: stopped ? 'Stopped timed orchestration.' : 'Timed orchestration was not running.',
    observed: {
      projectPath: root,
      found,
      stopped,
      runningBefore,
      pid,
      signal,
      receiptPath: relativeVoiceReceiptPath(root, result.receiptPath),
      startReceiptPath: relativeVoiceReceiptPath(root, result.startReceiptPath),
      cadenceReceiptPath: relativeVoiceReceiptPath(root, result.cadenceReceiptPath),
    },
  }
}

export async function setVoiceOrchestrationControl(
  loop: TeamLoop,
  { projectPath, action }: Fields,
): Promise<Done> {
  const root = await knownProject(loop, projectPath, 'changing orchestration control')
  if (action !== 'pause' && action !== 'resume') fail('Unsupported orchestration control.')
  const request = { action, reason: 'paused from voice', actor: 'voice' }
  const { paused, reason, updatedAt, controlPath, receiptPath } = await loop.pauseSwitch.change(
    root,
    request,
    source,
  )
  return {
    message: paused ? 'Paused orchestration cadence.' : 'Resumed orchestration cadence.',
    action,
    observed: {
      projectPath: root,
      paused,
      reason,
      updatedAt,
      controlPath,
      receiptPath: relativeVoiceReceiptPath(root, receiptPath),
    },
  }
}

function requireConfirmation(loop: TeamLoop, payload: Fields): void {
  if (loop.hasAutonomyPolicyConfirmation(payload, 'voice-orchestration-execute')) return
  const { error, code } = autonomyPolicyRequiredResult()
  fail(error, { code })
}

/** A failure is passed on with all its fields. */
const succeeded = (result: Fields): Fields =>
  result.ok ? result : fail(textOf(result.error) || 'Orchestration failed.', result)

function executedWords(result: Fields, count: number): string {
  const { kind, error } = passOutcome(result)
  if (kind === 'busy') return 'The loop is at work already.'
  if (kind === 'paused') return 'The loop is paused, so nothing ran.'
  return [`Executed ${pluralize(count, 'lane')}.`, error].filter(Boolean).join(' ')
}

const countOf = (value: unknown) => Number(value) || 0

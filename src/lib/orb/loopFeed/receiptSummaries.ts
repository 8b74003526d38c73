/** What each kind of receipt says in a row: who acted, what they saw, and what they did. */

import type { OrbLoopFeedRow } from '../../../types'
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { oneLine } from '../../base/text/plainText'
import { pluralize } from '../../base/text/pluralize'
import { passOutcome } from '../../teamHub/loop/passOutcome'
import { joinParts } from '../../teamHub/model/shared/text'

type Summary = Pick<OrbLoopFeedRow, 'actor' | 'saw' | 'did' | 'ok'>

/** By the beginning of the file's name. The default actor is the loop. */
const KINDS: Record<string, (receipt: Fields) => Partial<Summary>> = {
  'member-operate-batch-': ({ started_count, useful_change_count, status }) => ({
    actor: 'team',
    saw: `work for ${pluralize(count(started_count), 'teammate')}`,
    did: joinParts([
      compact(status, 24) || 'ran',
      count(useful_change_count) > 0 && pluralize(count(useful_change_count), 'useful change'),
    ]),
  }),

  'member-operate-'(receipt) {
    const target = firstLine(receipt.selected_target || receipt.next_step, 72)
    const status = compact(receipt.status || receipt.reason, 48) || (receipt.ok === false ? 'failed' : 'ran')
    return {
      actor: compact(receipt.member, 40) || 'member',
      saw:
        firstLine(recordOf(receipt.active_goal).title, 72) || (target ? `target: ${target}` : 'member tick'),
      did: joinParts([status, receipt.useful_change === true && fateOfChange(recordOf(receipt.repo_sync))]),
    }
  },

  'member-wake-': ({ member, reason, decision, executed }) => ({
    actor: compact(member, 40) || 'member',
    saw: reason ? `reason: ${compact(reason, 80)}` : 'wake check',
    did: joinParts([compact(decision, 40) || 'woke', executed === true && 'executed']),
  }),

  'team-hub-loop-control-'(receipt) {
    const after = recordOf(receipt.after)
    const action = compact(receipt.action, 24) || 'status'
    const paused = explained('paused', compact(after.reason, 60))
    return {
      actor: compact(after.updatedBy || receipt.updatedBy, 40) || 'loop',
      saw: 'loop brake',
      did: action === 'pause' ? paused : action === 'resume' ? 'resumed' : `${action} check`,
    }
  },

  'team-hub-loop-duration-start-': ({ intervalMinutes, infinite, minutes }) => ({
    saw: `every ${count(intervalMinutes) || '?'} min`,
    did: infinite ? 'loop on · until stopped' : `loop on · ${count(minutes)} min`,
  }),

  'team-hub-loop-duration-stop-': ({ pid, runningBefore }) => ({
    saw: pid ? `pid ${count(pid)}` : 'duration run',
    did: runningBefore === false ? 'loop already off' : 'loop off',
  }),

  'team-hub-loop-duration-resume-': () => ({ saw: 'left on at quit', did: 'auto-resumed on launch' }),

  'team-hub-loop-launch-agent-': ({ action }) => ({
    saw: 'always-on scheduler',
    did: compact(action, 32) || 'scheduler',
  }),

  'team-hub-loop-cadence-': ({ ticksRun, ticksRequested, ticks, runnableCount, executedCount, paused }) => ({
    saw: `${pluralize(count(ticksRun ?? ticksRequested ?? listOf(ticks).length), 'tick')} · ${count(runnableCount)} runnable`,
    did: joinParts([`${count(executedCount)} executed`, paused === true && 'paused']),
  }),

  'team-hub-loop-runner-'(receipt) {
    const [skipped, actions] = [listOf(receipt.skipped).map(recordOf), listOf(receipt.actions).map(recordOf)]
    const ran = count(receipt.executedCount)
    const { kind, error } = passOutcome(receipt)
    const instead = kind === 'failed' ? explained('failed', compact(error, 80)) : 'nothing ran'
    const first = actions.find(({ executed }) => executed) ?? actions[0]
    return {
      saw: skipped[0]
        ? explained(`${pluralize(skipped.length, 'lane')} held`, compact(skipped[0].label, 48))
        : `${count(receipt.runnableCount)} runnable`,
      did: ran > 0 ? joinParts([`ran ${pluralize(ran, 'lane')}`, compact(first?.title, 56)]) : instead,
      ...(kind === 'failed' && { ok: false }),
    }
  },

  'autoland-tick-'(receipt) {
    const landed = listOf(receipt.landed).length
    const error = firstLine(receipt.accept_error, 60)
    return {
      actor: 'autoland',
      saw: pluralize(count(receipt.alarms), 'alarm'),
      did: landed > 0 ? `landed ${landed}` : error ? explained('held', error) : 'swept clean',
      ...(error && receipt.ok === undefined && { ok: false }),
    }
  },

  'mission-mission-'({ owner, objective, result }) {
    const ticks = count(recordOf(result).ran_ticks ?? recordOf(result).tick_count)
    return {
      actor: compact(owner, 40) || 'mission',
      saw: firstLine(objective, 72) || 'mission room',
      did: ticks > 0 ? `ran ${pluralize(ticks, 'tick')}` : 'mission event',
    }
  },
}

export const LOOP_RECEIPT_PREFIXES = Object.keys(KINDS)

export function summarizeLoopReceipt(name: string, payload: unknown): Summary {
  const receipt = recordOf(payload)
  const summarize = Object.entries(KINDS).find(([prefix]) => name.startsWith(prefix))?.[1]
  return {
    actor: 'loop',
    saw: '',
    did: compact(name.replace(/\.json$/, ''), 80),
    ok: receipt.ok === undefined ? null : Boolean(receipt.ok),
    ...summarize?.(receipt),
  }
}

function fateOfChange({ landed, held, hold_reason, skipped }: Fields): string {
  if (landed === true) return 'landed a change'
  if (held === true) return explained('held', compact(hold_reason, 60))
  return skipped === 'isolated_execution' ? 'change waiting on review' : 'made a change'
}

const compact = (text: unknown, max: number) => oneLine(String(text ?? ''), max)
const firstLine = (text: unknown, max: number) => compact(String(text ?? '').split('\n')[0], max)
const count = (value: unknown) => Number(value) || 0
const explained = (what: string, why: string) => joinParts([what, why], ' — ')

/** One member's tick, as a child process with a wall clock of the batch's own. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { MemberOperateProgress } from '../../../types'
import { recordOf } from '../../base/json/fields'
import { parseJsonMaybe } from '../../base/json/json'
import { readLines } from '../../base/process/readLines'
import { sendSignal } from '../../base/process/sendSignal'
import { truncate } from '../../base/text/plainText'
import { appendJsonLinesSync, unlink } from '../../projects/ownFiles'
import { recordRun } from '../measurement/runRecords'
import { isMemberOperateProgress, memberOperateProgressFromLine } from '../memberRuns'
import { type MemberResult, memberResult } from './memberResult'
import type { BatchOptions } from './options'

/** The tick stops its own engine at the wall, and needs this long to write its receipt. */
const AFTER_WALL_MS = 10_000
const KILL_AFTER_MS = 15_000
const LONGEST_LIVE_BYTES = 1_000_000

export async function runMember(member: string, options: BatchOptions): Promise<MemberResult> {
  const { root, env, agent, model } = options
  const start = new Date()
  // In a group of its own, so that the wall's signals reach its engine too.
  const child = spawn(process.execPath, tickArgs(member, options), {
    cwd: root,
    env: { ...env, NODE_NO_WARNINGS: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: true,
  })
  const stop = (signal: NodeJS.Signals) => sendSignal(-child.pid!, signal) || child.kill(signal)
  let isKilledAtWall = false
  let timer = setTimeout(
    () => {
      isKilledAtWall = true
      stop('SIGTERM')
      timer = setTimeout(stop, KILL_AFTER_MS, 'SIGKILL')
    },
    options.maxWallSeconds * 1000 + AFTER_WALL_MS,
  )

  const errorLines: string[] = []
  readLines(child.stderr, line => {
    errorLines.push(line)
    const progress = memberOperateProgressFromLine(line)
    if (progress) passOnProgress(root, member, progress)
  })
  const [stdout] = await Promise.all([text(child.stdout), once(child, 'close')]).finally(() =>
    clearTimeout(timer),
  )
  const { exitCode: code, signalCode: signal } = child
  const stderr = errorLines.join('\n')
  const printed = parseJsonMaybe(stdout)

  const diedUnrecorded = !recordOf(printed).status && options.execute && !options.liveProof
  if (diedUnrecorded)
    await recordRun(root, {
      member,
      mode: 'execute',
      status: isKilledAtWall ? 'timed_out' : 'failed',
      reason: isKilledAtWall ? 'timed_out' : `member operate exited ${code}`,
      brain: { agent, model },
      agent: { engine: agent ?? 'unknown', model, timed_out: isKilledAtWall, stderr: truncate(stderr, 2000) },
      started_at: start.toISOString(),
      finished_at: new Date().toISOString(),
    })

  const payload = recordOf(
    printed ?? parseJsonMaybe(errorLines.filter(line => !isMemberOperateProgress(line)).join('\n')),
  )
  const durationMs = Date.now() - start.getTime()
  return memberResult(member, { code, signal, stdout, stderr, payload, durationMs }, options)
}

function tickArgs(member: string, options: BatchOptions): string[] {
  const given = (name: string, value: string | null) => (value ? [name, value] : [])
  return [
    ...[options.script, member, '--json', '--max-wall', String(options.maxWallSeconds)],
    ...given('--agent', options.agent),
    ...(options.execute ? ['--execute', '--confirm-autonomy-policy'] : []),
    ...(options.liveProof ? ['--live-proof'] : []),
    ...(options.force ? ['--force'] : []),
    ...given('--model', options.model),
    ...given('--codex-model', options.codexModel),
    ...given('--codex-effort', options.codexEffort),
    ...given('--devin-model', options.devinModel),
  ]
}

const liveFile = (root: string) => join(root, '.nuvro/state/team-loop-live.jsonl')

/** Nobody reads a batch's output, so its ticks can be followed in a file. */
function passOnProgress(root: string, member: string, progress: MemberOperateProgress): void {
  try {
    const row = { at: new Date().toISOString(), member, ...progress }
    appendJsonLinesSync(liveFile(root), [row])
  } catch {
    // The work goes on unseen.
  }
}

/** The file is for watching: what earlier batches did is in their receipts. */
export async function clearLongLiveFile(root: string): Promise<void> {
  const { size } = await stat(liveFile(root)).catch(() => ({ size: 0 }))
  if (size > LONGEST_LIVE_BYTES) await unlink(liveFile(root)).catch(() => {})
}

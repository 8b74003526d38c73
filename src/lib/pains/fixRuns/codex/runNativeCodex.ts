/** Builds a fix for the fleet, inside its sandbox: by a replay if that is allowed, else by a turn of Codex. */
import { spawn } from 'node:child_process'
import { setTimeout as pause } from 'node:timers/promises'
import type { Machine } from '../../../base/machine'
import { descendantPids, readProcessTable } from '../../../base/process/processTable'
import { sendSignal } from '../../../base/process/sendSignal'
import { parseExternalArgs } from './externalArgs'
import { ExternalCodexBridge } from './externalCodexBridge'
import { type ReplayRecord, replayRetainedCodex } from './replay'
import { assertInheritedSeal } from './seal'

const SIGNALS = ['SIGTERM', 'SIGINT'] as const

export async function runNativeCodex(args: string[], machine: Machine, replay: ReplayRecord | null) {
  const { env, stdout: output, stderr: errors } = process
  const cwd = process.cwd()
  assertInheritedSeal(env, machine.platform)
  const options = parseExternalArgs(args)
  if (replayRetainedCodex(replay, options, { cwd, env, output })) return

  // A plain child, as the fleet copies only this file, without the keeper of tied ones, and ends what is left itself.
  const server = spawn(env.TARQUEN_CODEX_BIN || 'codex', ['app-server', '--listen', 'stdio://'], {
    detached: true,
  })
  const bridge = new ExternalCodexBridge(server, { output, errors })
  const stopped = (signal: string) => bridge.fail(new Error(`Native Codex stopped by ${signal}`))
  for (const signal of SIGNALS) process.once(signal, stopped)
  try {
    await bridge.run(options, cwd)
  } finally {
    bridge.close()
    if (server.pid) await stopTree(server.pid)
    for (const signal of SIGNALS) process.off(signal, stopped)
  }
}

async function stopTree(leader: number): Promise<void> {
  const below = descendantPids(leader, (await readProcessTable()) ?? new Map())
  const all = [...[...below].reverse(), leader, -leader]
  for (const pid of all) sendSignal(pid, 'SIGTERM')
  await pause(150)
  for (const pid of all) sendSignal(pid, 'SIGKILL')
}

/**
 * Proves to a runner that a stopped turn's program has really ended. The main process records this, as a killed program
 * can't.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { TurnHandle } from '../application/requests/requestRegistry'
import { isSelfTestOn } from '../application/startup/selfTest'
import { isPidAlive } from '../base/process/processIdentity'
import type { EngineProgram } from '../engines/engineProgram'
import type { SelfTestRun } from './frame/driver'
import { poll } from './frame/poll'

const WITNESSED = ['REFRESH_INTERRUPTED', 'BUSY_STATE', 'AGENT_ACTIVITY'] as const
const LOOK_EVERY_MS = 50
const PATIENCE_MS = 5000

/** Accepts whatever served a turn and has just been told to stop. Only a program leaves a record. */
export async function recordRefreshInterruptedSmokeKill(
  env: NodeJS.ProcessEnv,
  handle: TurnHandle,
): Promise<void> {
  const { pid, onExit } = handle as Partial<EngineProgram>
  const path = WITNESSED.map(name => env[`TARQUEN_${name}_KILLED_FILE`]).find(Boolean)
  if (!path || !pid || !onExit || !WITNESSED.some(name => isSelfTestOn(env, name))) return
  let isWritten = false
  const write = (signal: string | null, confirmedBy: string) => {
    if (isWritten) return
    isWritten = true
    const marker = { signal: signal ?? 'SIGTERM', pid, confirmedBy, at: new Date().toISOString() }
    try {
      // Synchronous, as the application exits as soon as the file exists.
      writeFileSync(path, JSON.stringify(marker, null, 2))
    } catch {
      // The runner will notice the missing file.
    }
  }
  onExit(signal => write(signal, 'main-exit-event'))
  await sleep(LOOK_EVERY_MS)
  if (await comesTrue(() => isWritten || !isPidAlive(pid), PATIENCE_MS)) write(null, 'main-pid-liveness')
}

/** Without this wait, the exit would come before the program's end is recorded. */
export function awaitKillBeforeExit(
  { env, beforeExit }: SelfTestRun,
  name: (typeof WITNESSED)[number],
): void {
  beforeExit(async ({ ok }) => ok && waitForSmokeKillFile(env[`TARQUEN_${name}_KILLED_FILE`]))
}

async function waitForSmokeKillFile(path: string | undefined): Promise<void> {
  if (path) await comesTrue(() => existsSync(path), PATIENCE_MS)
}

const comesTrue = (look: () => boolean, withinMs: number) => poll(look, { everyMs: LOOK_EVERY_MS, withinMs })

/**
 * The process that holds the microphone and writes the transcript. It leads a group of its own, so that one signal
 * reaches `uv`, Python and the capture, and it is tied to us, so that not even a kill of the application leaves it on.
 */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { rm } from 'node:fs/promises'
import { sendSignal } from '../../../base/process/sendSignal'
import { spawnTied, type Tied } from '../../../base/process/tiedChild'
import { listenerWakeWords } from '../answering/wakeWords'
import { OUTSIDE_PROJECTS } from '../children'
import { isOver, type LaneContext } from '../session'
import { WITH_TRANSCRIBER } from './readiness'

const RESTART_LIMIT = 3
const OFFLINE = { HF_HUB_OFFLINE: '1', TRANSFORMERS_OFFLINE: '1' }

const LAST_WORDS = {
  listener_exit: 'Ambient listener keeps stopping. Check your microphone, then start Ambient again.',
  listener_restart_error: 'Ambient could not restart. Check your microphone, then start Ambient again.',
}

export interface ListenerEvents {
  /** The listener has ended by itself, and is restarted. */
  onLost(): void
  onGiveUp(reason: string): void
}

export function createListener(context: LaneContext, { onLost, onGiveUp }: ListenerEvents) {
  const { session, needs, timings, emit } = context
  let latest: Tied<ChildProcess> | undefined
  let pid: number | null = null
  let restarts = 0
  let retry: NodeJS.Timeout | undefined

  /** What an earlier listener reported says nothing about the next. */
  const forgetHealth = () => rm(session.folder.mic, { force: true }).catch(() => {})

  function launch(): void {
    const { privateMode, mic, wakeWords } = session.settings
    const args = [
      ...['run', ...(privateMode ? ['--offline'] : []), ...WITH_TRANSCRIBER, needs.listenerScript],
      ...['--mic', mic, '--dir', session.folder.dir, '--wake-words', listenerWakeWords(wakeWords).join(',')],
    ]
    const env = { ...needs.env, ...(privateMode && OFFLINE) }
    latest = spawnTied('uv', args, { cwd: OUTSIDE_PROJECTS, env, stdio: 'ignore', graceMs: 500 })
    pid = latest.child.pid ?? null
    const ended = once(latest.child, 'exit')
    ended.then(recover, recover)
  }

  function recover(): void {
    if (isOver(session)) return
    pid = null
    session.state = 'starting'
    session.lastError = 'Ambient listener stopped. Reconnecting.'
    onLost()
    emit()
    if (restarts < RESTART_LIMIT) retry = setTimeout(relaunch, timings.listenerRetryMs * ++restarts)
    else giveUp('listener_exit')
  }

  async function relaunch(): Promise<void> {
    // A capture that outlives its `uv` could still report that all is well.
    await latest?.end()
    await forgetHealth()
    try {
      if (!isOver(session)) launch()
    } catch {
      giveUp('listener_restart_error')
    }
  }

  function giveUp(reason: keyof typeof LAST_WORDS): void {
    session.lastError = LAST_WORDS[reason]
    onGiveUp(reason)
  }

  /** Sends each signal in turn and waits for its time, and then kills. */
  async function end(...steps: [NodeJS.Signals, number][]): Promise<void> {
    clearTimeout(retry)
    pid = null
    const child = latest?.child
    for (const [signal, waitMs] of [...steps, ['SIGKILL', 0] as const]) {
      if (!child?.pid || child.exitCode !== null || child.signalCode) return
      if (!sendSignal(-child.pid, signal)) child.kill(signal)
      await once(child, 'exit', { signal: AbortSignal.timeout(waitMs) }).catch(() => {})
    }
  }

  return {
    forgetHealth,
    launch,
    pid: () => pid,

    /** Settles when none of its processes is left. */
    async stop({ fast = false }): Promise<void> {
      await end(['SIGINT', fast ? 600 : timings.killGraceMs], ['SIGTERM', 1500])
      await latest?.end()
    },

    quit: () => end(['SIGTERM', timings.quitGraceMs]),
  }
}

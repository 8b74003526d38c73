/** The command-line tool syncs the log with the person's other devices: every five minutes, and when a session ends. */
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { MINUTE_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { withoutColourCodes } from '../../base/text/plainText'
import type { NuvroCliRun } from '../../productCli/cliRuns'
import { readConfig } from './config'
import { createEndWatch } from './endWatch'
import type { ReplayState } from './replay'

const SYNC_INTERVAL_MS = 5 * MINUTE_MS

export interface SyncNeeds {
  configPath: string
  spawnNuvroCliAsync(args: string[], options: { timeoutMs: number }): Promise<NuvroCliRun>
  now?: () => number
}

export type Divuved99Sync = ReturnType<typeof createDivuved99Sync>

export function createDivuved99Sync({ configPath, spawnNuvroCliAsync, now = Date.now }: SyncNeeds) {
  const inTurn = createKeyedQueue()
  const changedEnds = createEndWatch()
  let flight: Promise<void> | undefined
  let isEndPending = false
  let attemptedAt = -Infinity
  let syncedAt: number | undefined
  let errorText = ''

  /** Queued, so that a later status knows of an earlier request's run. An unreadable config counts as off. */
  const isOn = () =>
    inTurn(configPath, () =>
      readConfig(configPath).then(
        ({ syncs }) => syncs,
        () => false,
      ),
    )

  return {
    request,

    tick(state: ReplayState): Promise<void> {
      const hasNewEnd = changedEnds(state).length > 0
      return request({ force: hasNewEnd, sessionEnd: hasNewEnd })
    },

    async status() {
      const enabled = await isOn()
      return { enabled, running: enabled && flight !== undefined, message: enabled ? message() : 'Sync off' }
    },
  }

  /** Settles when the run, if any, has ended. Failures show only in the status. */
  async function request({ force = false, sessionEnd = false } = {}): Promise<void> {
    if (!(await isOn())) return
    if (flight) isEndPending ||= sessionEnd
    else if (force || now() - attemptedAt >= SYNC_INTERVAL_MS) flight = run()
    return flight
  }

  async function run(): Promise<void> {
    attemptedAt = now()
    errorText = await spawnNuvroCliAsync(['99', 'sync'], { timeoutMs: MINUTE_MS }).then(failureOf, error =>
      firstLineOf(messageOf(error)),
    )
    if (!errorText) syncedAt = now()
    flight = undefined
    if (!isEndPending) return
    isEndPending = false
    void request({ force: true })
  }

  function message(): string {
    if (errorText) return errorText
    if (syncedAt === undefined) return 'Sync ready'
    const minutes = Math.floor((now() - syncedAt) / MINUTE_MS)
    return minutes < 1 ? 'Synced just now' : `Synced ${minutes} min ago`
  }
}

function failureOf({ ok, error, stderr, output, stdout }: NuvroCliRun): string {
  const printed = [error, stderr, output, stdout].join('\n')
  if (/unknown command/i.test(printed)) return 'Sync needs the newer nuvro CLI'
  return ok ? '' : firstLineOf(printed)
}

function firstLineOf(text: string): string {
  const [first] = withoutColourCodes(text).trim().split(/\r?\n/)
  return first?.trim().slice(0, 240) || 'Could not sync Divuved 99.'
}

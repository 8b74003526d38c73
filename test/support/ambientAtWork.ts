/** The ambient service on a stand-in Mac, with real processes and files, and a clock that the test can move on. */
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import type { NewOutcomeItem, NightModeNeeds, StartOptions } from '../../src/lib/ambient/service/contract'
import { dayFolder, nightDateKey } from '../../src/lib/ambient/service/day/dayFolder'
import { createNightModeService } from '../../src/lib/ambient/service/nightMode'
import { parseJsonLines } from '../../src/lib/base/files/jsonLinesFile'
import type { Fields } from '../../src/lib/base/json/fields'
import type { NightModeStatus } from '../../src/types'
import { fakeAmbient } from '../fakes/ambient/fakeAmbient'
import { ambientNeeds } from '../fakes/ambient/neighbours'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { fakeMac } from '../fakes/mac/fakeMac'
import { temporaryFolder } from './temporaryFolder'

/** Waits until `check` no longer throws. */
export const until = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 20_000, interval: 10 })

export function ambientAtWork(changes: Partial<NightModeNeeds> = {}) {
  const [mac, room, claude, nightRoot] = [fakeMac(), fakeAmbient(), fakeClaude(), temporaryFolder()]
  const logged: Fields[] = []
  const pushed: NightModeStatus[] = []
  const registered: NewOutcomeItem[] = []
  // Stands still, so that no cooldown runs out on a slow machine.
  let time = Date.now()
  const env = { ...room.env, ...claude.env, ...fakeCodex().env, ...changes.env }
  const needs = ambientNeeds(nightRoot, mac.machine, env)
  const service = createNightModeService({
    ...needs,
    now: () => time,
    log: (kind, fields) => logged.push({ kind, ...fields }),
    onStatus: status => pushed.push(status),
    learning: { ...needs.learning, register: (_, item) => registered.push(item) },
    captureScreen: async () => null,
    ...changes,
    env,
    // A busy machine may take seconds to start a program.
    timings: { listenPollMs: 10, listenerRetryMs: 1, screenLookMs: 60_000, ...changes.timings },
  })
  onTestFinished(async () => void (await service.stop({ fast: true })))

  const read = (name: string, dir = service.status().dir!) =>
    existsSync(join(dir, name)) ? readFileSync(join(dir, name), 'utf8') : ''
  const line = (words: string) => `- ${new Date(time).toISOString()}  ${words}\n`

  return {
    ...{ service, mac, room, claude, logged, pushed, registered, read, line },
    today: dayFolder(nightRoot, nightDateKey(time)),
    rows: (name: string) => parseJsonLines(read(name)),
    said: () => mac.calls('say').map(({ args }) => args.at(-1)),
    events: (name: string) => logged.filter(({ event }) => event === name),
    pass(ms: number) {
      time += ms
    },

    async start(options?: StartOptions) {
      const { ok, error } = await service.start(options)
      if (!ok) throw new Error(`${error}`)
    },

    /** Writes into the transcript as the listener does, and waits until the service has counted the lines. */
    async hear(...words: string[]) {
      const { livePath, linesHeard = 0 } = service.status()
      appendFileSync(livePath!, words.map(line).join(''))
      await vi.waitUntil(() => service.status().linesHeard! >= linesHeard + words.length, {
        timeout: 20_000,
        interval: 5,
      })
    },
  }
}

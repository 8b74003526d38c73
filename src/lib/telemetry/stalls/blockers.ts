/** Times all synchronous file and process calls, and logs the slow ones with their call site. */
import childProcess from 'node:child_process'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { textOf } from '../../base/json/fields'
import type { LogTelemetry } from '../logTelemetry'
import { MAIN_LOOP_LAG_REPORT_MS } from './lagMonitor'

type Call = (...args: unknown[]) => unknown

const BLOCKERS: [module: object, calls: string[]][] = [
  [childProcess, ['spawnSync', 'execSync', 'execFileSync']],
  [fs, ['readFileSync', 'writeFileSync', 'appendFileSync', 'readdirSync', 'statSync']],
  [fs, ['mkdirSync', 'copyFileSync', 'rmSync', 'unlinkSync']],
]

/** Returns the function that ends the timing. */
export function instrumentMainProcessBlockers(logTelemetry: LogTelemetry, now = Date.now): () => void {
  let isTiming = false

  const timed = (api: string, call: Call): Call =>
    function layer(this: unknown, ...args) {
      // Some of these functions call each other. Only the outer call is logged, with the name that our code used.
      if (isTiming) return call.apply(this, args)
      isTiming = true
      const startedAt = now()
      try {
        return call.apply(this, args)
      } finally {
        isTiming = false
        const blockedMs = now() - startedAt
        if (blockedMs >= MAIN_LOOP_LAG_REPORT_MS) {
          const target = textOf(args[0]).slice(0, 200)
          logTelemetry('main_block_source', { api, blockedMs, target, stack: callersOf(layer) })
        }
      }
    }

  const originals = BLOCKERS.flatMap(([module, calls]) =>
    calls.map(api => ({ module, api, call: Reflect.get(module, api) as Call })),
  )
  function install(wrap: typeof timed) {
    for (const { module, api, call } of originals) Reflect.set(module, api, wrap(api, call))
    // Updates the named imports in modules that are already loaded.
    syncBuiltinESMExports()
  }
  install(timed)
  return () => install((_api, call) => call)
}

function callersOf(call: Call): string {
  const trace = { stack: '' }
  Error.captureStackTrace(trace, call)
  const frames = trace.stack.split('\n').slice(1, 6)
  return frames
    .map(frame => frame.trim())
    .join(' | ')
    .slice(0, 600)
}

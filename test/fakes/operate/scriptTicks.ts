/** Runs of a member that go as the test says (`scriptedTick.js`). */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export interface ScriptedTick {
  stderr?: string[]
  /** Waits for this file in the project. */
  until?: string
  payload?: object
  code?: number
  /** Replaces the tick if it is started with one of these models. */
  onModel?: Record<string, ScriptedTick>
  ignoresStop?: true
}

export const scriptedTickPath = fileURLToPath(new URL('scriptedTick.js', import.meta.url))

/** The ticks run in this order; the last repeats. Answers the command lines so far. */
export function scriptTicks(root: string, ticks: ScriptedTick[]): () => string[] {
  mkdirSync(join(root, 'nuvro/runs'), { recursive: true })
  writeFileSync(join(root, 'tick.json'), JSON.stringify(ticks))
  writeFileSync(join(root, 'ticks.jsonl'), '')
  return () => startedTicks(root)
}

export const startedTicks = (root: string): string[] =>
  readFileSync(join(root, 'ticks.jsonl'), 'utf8')
    .split('\n')
    .filter(Boolean)
    .map(line => JSON.parse(line).join(' '))

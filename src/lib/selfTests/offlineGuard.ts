/**
 * Keeps a self-test from real engines, which cost money, and from the real backend. It changes the environment, so it
 * must run before anything reads that; child processes inherit it.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isSmokeEnv } from '../application/startup/selfTest'

/** Nothing listens at this address. */
const OFFLINE_BACKEND_URL = 'http://127.0.0.1:9'
const STUB_VARS = [
  'TARQUEN_CLAUDE_BIN',
  'TARQUEN_BUNDLED_CLAUDE_BIN',
  'TARQUEN_CODEX_BIN',
  'TARQUEN_DEVIN_BIN',
  'TARQUEN_GROK_BIN',
  'TARQUEN_SMOKE_OFFLINE_ENGINE',
]
const BACKEND_VARS = ['TARQUEN_BACKEND_URL', 'TARQUEN_CURSOR_BACKEND_URL']

const STUB = `#!/bin/sh
echo "smoke offline guard: real engines are off in smoke runs" >&2
exit 1
`

const realEnginesAllowed = (env: NodeJS.ProcessEnv): boolean => env.TARQUEN_SMOKE_ALLOW_REAL_ENGINES === '1'

/** Keeps variables that the run has set itself, such as for its own fake engine. */
export function applySmokeOfflineGuard(
  env: NodeJS.ProcessEnv,
  { stubDir = join(tmpdir(), `tarquen-smoke-offline-${randomUUID()}`) } = {},
): { applied: boolean; filled: string[]; stub?: string } {
  if (!isSmokeEnv(env) || realEnginesAllowed(env)) return { applied: false, filled: [] }
  const stub = join(stubDir, 'offline-engine')
  try {
    mkdirSync(stubDir, { recursive: true, mode: 0o700 })
    writeFileSync(stub, STUB, { mode: 0o755 })
  } catch {
    // A missing program can't start an engine either.
  }
  const filled = [...STUB_VARS, ...BACKEND_VARS].filter(name => !env[name])
  for (const name of filled) env[name] = STUB_VARS.includes(name) ? stub : OFFLINE_BACKEND_URL
  return { applied: true, filled, stub }
}

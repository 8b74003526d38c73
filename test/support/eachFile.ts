/**
 * Runs before every test file. A worker takes one file after the other and keeps loaded packages, which are most of
 * what a short file costs. Our own modules, the environment and the clock begin anew.
 */
import { afterAll, vi } from 'vitest'

// Every Node.js that a test starts would first read these certificates, and needs none.
delete process.env.NODE_EXTRA_CA_CERTS
vi.resetModules()

// By default, both give up after a second, which a busy machine may need for a single look.
const { waitFor, waitUntil } = vi
vi.waitFor = (look, options = 20_000) => waitFor(look, options)
vi.waitUntil = (look, options = 20_000) => waitUntil(look, options)

const env = { ...process.env }

afterAll(() => {
  Object.assign(vi, { waitFor, waitUntil })
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  for (const name of Object.keys(process.env)) if (!(name in env)) delete process.env[name]
  Object.assign(process.env, env)
})

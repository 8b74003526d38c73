/** What the ambient service needs when it runs alone, in a test or a measurement. */
import { spawnSync } from 'node:child_process'
import type { NightModeNeeds } from '../../../src/lib/ambient/service/contract'
import type { JobsLane } from '../../../src/lib/ambient/service/jobsLane'
import { createFileQueue } from '../../../src/lib/base/files/fileQueue'
import type { Machine } from '../../../src/lib/base/machine'

export const idleJobs: JobsLane = {
  start() {},
  stop() {},
  close() {},
  queueDeepJobs: () => [],
  approveJob: async () => ({ ok: false, error: 'job is not awaiting approval' }),
  refreshJobs: async () => {},
  savedJobs: () => [],
}

/** `env` leads to the stand-ins, as `layAmbientPrograms` answers it. */
export const ambientNeeds = (
  nightRoot: string,
  machine: Machine,
  env: NodeJS.ProcessEnv,
): NightModeNeeds => ({
  nightRoot,
  machine,
  ownProcessIds: () => [],
  openInChrome: async url => spawnSync(machine.program('open'), [url]).status === 0,
  env,
  listenerScript: env.TARQUEN_NIGHT_LISTENER!,
  queueFileOperation: createFileQueue().queueFileOperation,
  onStatus() {},
  log() {},
  resolveClaudeBin: async () => env.TARQUEN_CLAUDE_BIN!,
  resolveCodexBin: async () => env.TARQUEN_CODEX_BIN!,
  localClaudeReady: async () => true,
  classifyAmbientIntent: ({ line }) => ({ captureOnly: line.includes('maybe someday') }),
  ambientWorkRequested: line => /\b(build|draft|write)\b/.test(line),
  learning: { bar: () => 0.7, register() {}, pendingReview: () => null },
  createJobs: () => idleJobs,
  createMind: () => Promise.reject(new Error('No model is installed.')),
})

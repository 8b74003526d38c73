/** The stand-in for agents that speak the Agent Client Protocol, with a memory of its own for the running test. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { temporaryFolder } from '../../support/temporaryFolder'

export interface AcpCall {
  pid: number
  args: string[]
  cwd: string
  /** What its environment names. */
  model?: string
  method: string
  params: Record<string, unknown>
}

export const fakeAgentBin = fileURLToPath(new URL('agent.js', import.meta.url))

export function fakeAcp(quirk?: 'signed out' | 'hangs at start' | 'forgets') {
  const folder = temporaryFolder()
  const log = join(folder, 'calls.jsonl')
  return {
    /** Makes Antigravity, Devin and Claude's adapter this agent. */
    env: {
      TARQUEN_ANTIGRAVITY_BIN: fakeAgentBin,
      TARQUEN_DEVIN_BIN: fakeAgentBin,
      TARQUEN_ACP_CLAUDE_ACP_CMD: fakeAgentBin,
      FAKE_ACP: folder,
      FAKE_ACP_QUIRK: quirk ?? '',
    },
    /** The requests so far, all or those of one method, the oldest first. */
    calls: (method?: string): AcpCall[] =>
      (existsSync(log) ? readFileSync(log, 'utf8').split('\n').slice(0, -1) : [])
        .map(line => JSON.parse(line))
        .filter(call => !method || call.method === method),
  }
}

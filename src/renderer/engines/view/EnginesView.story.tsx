import type { AcpConnectionStatus } from '../../../types'
import { EnginesView } from './EnginesView'
import { createEngineTests } from './engineTests'

const status = {
  connectedEngines: {
    'claude-acp': { status: 'connected_authorized_lane' },
    'codex-acp': { status: 'ready_for_confirmed_turn' },
    'cursor-acp': { status: 'needs_login' },
  },
} as unknown as AcpConnectionStatus

const needs = {
  bridge: { refreshAcpTestNow: async () => ({ ok: true, refresh: { ok: true, durationMs: 1340 } }) },
  onStatus: () => {},
}
const tests = createEngineTests(needs)
const tested = createEngineTests(needs)
void tested.refreshEngineTests(undefined, status)

export const Tested = () => <EnginesView tests={tested} status={status} />
export const Nothing = () => <EnginesView tests={tests} status={undefined} />

/** Tries the connected engines, for as long as the engines view is open. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import type { AcpConnectionStatus, AcpTestNowRefreshResult } from '../../../types'
import { isConnected } from './engineTexts'

export interface EngineTestsState {
  isBusy: boolean
  /** By engine id. */
  results: Readonly<Record<string, { ok: boolean; latencyMs: number }>>
  checkedAt?: number
  error: string
}

export interface EngineTestsNeeds {
  bridge: Pick<Bridge, 'refreshAcpTestNow'>
  /** The connections as they are now: they belong to whoever shows the view. */
  onStatus: (status: AcpConnectionStatus) => void
  now?: () => number
}

export type EngineTests = ReturnType<typeof createEngineTests>

const FAILED = 'engine tests did not complete.'

export function createEngineTests({ bridge, onStatus, now = Date.now }: EngineTestsNeeds) {
  const state = createStore<EngineTestsState>(() => ({ isBusy: false, results: {}, error: '' }))

  async function refreshEngineTests(
    projectPath: string | undefined,
    status: AcpConnectionStatus | undefined,
  ): Promise<void> {
    if (state.getState().isBusy) return
    const startedAt = now()
    state.setState({ isBusy: true, error: '' })
    try {
      const answer = await bridge.refreshAcpTestNow({ cwd: projectPath })
      const tested = answer.status ?? status
      if (answer.status) onStatus(answer.status)
      const latencyMs = Math.round(answer.refresh?.durationMs ?? now() - startedAt)
      state.setState({
        results: resultsFor(tested, each => answer.ok && isConnected(each), latencyMs),
        checkedAt: checkTime(answer, tested) ?? now(),
        error: answer.ok ? '' : answer.error || answer.refresh?.error || FAILED,
      })
    } catch (error) {
      state.setState({
        results: resultsFor(status, () => false, now() - startedAt),
        checkedAt: now(),
        error: (error instanceof Error && error.message) || FAILED,
      })
    } finally {
      state.setState({ isBusy: false })
    }
  }

  return { state, refreshEngineTests }
}

const resultsFor = (
  status: AcpConnectionStatus | undefined,
  isOk: (status: string | undefined) => boolean,
  latencyMs: number,
) =>
  Object.fromEntries(
    Object.entries(status?.connectedEngines ?? {}).map(([id, engine]) => [
      id,
      { ok: isOk(engine.status), latencyMs },
    ]),
  )

function checkTime(
  { refresh }: AcpTestNowRefreshResult,
  status: AcpConnectionStatus | undefined,
): number | undefined {
  const time = Date.parse(refresh?.checkedAt ?? status?.testNow?.checkedAt ?? '')
  return Number.isNaN(time) ? undefined : time
}

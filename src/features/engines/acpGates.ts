/** Tells the windows which agents a project has connected, and renews its receipts when asked. */
import type { MainBridge } from '../../../bridge/main'
import { createSharedResultCache } from '../../lib/backend/sharedResultCache'
import { answerOrRefuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import { textOf } from '../../lib/base/json/fields'
import type { AcpGates } from '../../lib/engines/acp/gates/acpGates'
import { nothingConnected } from '../../lib/engines/acp/gates/connectionStatus'
import type { AcpConnectionStatus } from '../../types'

export function acpGatesFeature({ bridge, gates }: { bridge: MainBridge; gates: AcpGates }): void {
  const statuses = createSharedResultCache<AcpConnectionStatus>({ ttlMs: 10_000 })

  /** No window may read a status that is older than the new receipt, under whatever name it knows the folder. */
  function freshStatus(cwd: unknown) {
    statuses.invalidate()
    return gates.buildAcpConnectionStatus(cwd)
  }

  bridge.handle('getAcpConnectionStatus', ({ cwd }) =>
    statuses
      .get(textOf(cwd), () => gates.buildAcpConnectionStatus(cwd))
      .catch(error => nothingConnected(messageOf(error, 'ACP connection status failed'))),
  )

  bridge.handle('refreshAcpProductExposure', asked =>
    answerOrRefuse(async () => {
      const exposure = await gates.writeAcpProductExposure(asked?.cwd, asked?.approveLiveProved === true)
      return { ok: exposure.ok, exposure, status: await freshStatus(asked?.cwd) }
    }, 'ACP product exposure refresh failed'),
  )

  bridge.handle('refreshAcpTestNow', asked =>
    answerOrRefuse(async () => {
      const refresh = await gates.writeAcpTestNow(asked?.cwd)
      const status = await freshStatus(asked?.cwd)
      return { ok: refresh.ok, refresh, testNow: status.testNow ?? refresh.testNow ?? null, status }
    }, 'ACP test-now refresh failed'),
  )
}

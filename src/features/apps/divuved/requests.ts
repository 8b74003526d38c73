import type { MainBridge } from '../../../../bridge/main'
import type { SessionLog } from '../../../lib/apps/divuved/sessionLog'
import { shownState, weekTotals } from '../../../lib/apps/divuved/snapshot'
import type { Divuved99Sync } from '../../../lib/apps/divuved/sync'
import { answerOrRefuse, refuse } from '../../../lib/base/answers'
import { isRecord } from '../../../lib/base/json/json'
import type { PageMessage } from '../../../lib/security/pages'
import type { Divuved99Request } from '../../../types'

export interface Divuved99RequestsNeeds {
  bridge: MainBridge
  isTrustedSender(message: PageMessage): boolean
  log: SessionLog
  sync: Divuved99Sync
}

/** Every answer contains the whole state, so the screen needs no other call. */
export function registerDivuved99Ipc({ bridge, isTrustedSender, log, sync }: Divuved99RequestsNeeds): void {
  bridge.handle('divuved99', (request, message) => {
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    if (!isRecord(request)) return refuse('Choose a Divuved 99 action.')
    return answerOrRefuse(async () => {
      const state = await carryOut(request)
      void sync.tick(state)
      if (request.op === 'sync') void sync.request({ force: true })
      return { ok: true, state: shownState(state), week: weekTotals(state), sync: await sync.status() }
    })
  })

  function carryOut(request: Divuved99Request) {
    switch (request.op) {
      case 'state':
      case 'week':
      case 'sync':
        return log.refreshAsync()
      case 'start':
        return log.start(request.kind, request.minutes)
      case 'pause':
        return log.pause()
      case 'resume':
        return log.resume()
      case 'stop':
        return log.stop(request.note)
      default:
        throw new Error('Unknown Divuved 99 action.')
    }
  }
}

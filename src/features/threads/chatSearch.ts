import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import type { PageMessage } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { SearchChats } from '../../lib/threads/search/chatSearch'

const LONGEST_QUERY = 200

export interface ChatSearchNeeds {
  bridge: MainBridge
  searchChats: SearchChats
  isTrustedSender: (message: PageMessage) => boolean
  logTelemetry: LogTelemetry
}

export function registerChatSearch({
  bridge,
  searchChats,
  isTrustedSender,
  logTelemetry,
}: ChatSearchNeeds): void {
  bridge.handle('searchChats', async (payload, message) => {
    if (!isTrustedSender(message)) return { ok: false, results: [], error: 'untrusted_sender' }
    if (payload?.warm) {
      // The search that follows tells of a failure.
      searchChats({}).catch(() => {})
      return { ok: true, results: [], warmed: true }
    }
    try {
      const query = String(payload?.query ?? '').slice(0, LONGEST_QUERY)
      const answer = await searchChats({ query, limit: payload?.limit })
      const { results, scanned, ms: durationMs } = answer
      logTelemetry('chat_search', {
        queryLen: query.length,
        resultCount: results.length,
        scanned,
        durationMs,
      })
      return answer
    } catch (error) {
      return { ok: false, results: [], error: messageOf(error) }
    }
  })
}

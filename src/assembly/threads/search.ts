/** Finding words in saved chats. */
import { join } from 'node:path'
import { registerChatSearch } from '../../features/threads/chatSearch'
import { createChatSearch } from '../../lib/threads/search/chatSearch'
import type { Areas } from '..'

export function assembleChatSearch({ launch, security }: Areas): void {
  registerChatSearch({
    bridge: security.bridge,
    searchChats: createChatSearch(join(launch.dataFolder, 'threads')),
    isTrustedSender: security.isTrustedSender,
    logTelemetry: launch.telemetry.logTelemetry,
  })
}

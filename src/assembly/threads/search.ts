/** Finding words in saved chats. */
import { join } from 'node:path'
import { registerChatSearch } from '../../features/threads/chatSearch'
import { createChatSearchIndex } from '../../lib/threads/search/chatSearchIndex'
import type { Areas } from '..'

export function assembleChatSearch({ launch, security }: Areas): void {
  registerChatSearch({
    bridge: security.bridge,
    index: createChatSearchIndex(join(launch.dataFolder, 'threads')),
    isTrustedSender: security.isTrustedSender,
    logTelemetry: launch.telemetry.logTelemetry,
  })
}

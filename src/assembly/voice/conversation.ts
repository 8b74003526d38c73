import { join } from 'node:path'
import { conversationFeature } from '../../features/voice/conversation'
import type { Areas } from '..'

export function assembleVoiceConversation(areas: Areas): void {
  const { account, backend, launch, security } = areas
  conversationFeature({
    bridge: security.bridge,
    apiJson: backend.apiJson,
    mainAccountForRequest: account.mainAccountForRequest,
    getConfigPayloadAsync: account.getConfigPayloadAsync,
    logFile: join(launch.dataFolder, 'voice-telemetry.jsonl'),
    logTelemetry: launch.telemetry.logTelemetry,
  })
}

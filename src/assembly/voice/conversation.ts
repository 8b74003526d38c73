import { join } from 'node:path'
import { conversationFeature } from '../../features/voice/conversation'
import { hangUpBeforeQuit } from '../../features/voice/hangUpBeforeQuit'
import type { Areas } from '..'

export function assembleVoiceConversation(areas: Areas): void {
  const { account, application, backend, launch, security, windows } = areas
  application.closeBeforeQuit.push(() =>
    hangUpBeforeQuit(windows.mainAppWindows().map(({ webContents }) => webContents)),
  )
  conversationFeature({
    bridge: security.bridge,
    apiJson: backend.apiJson,
    mainAccountForRequest: account.mainAccountForRequest,
    getConfigPayloadAsync: account.getConfigPayloadAsync,
    logFile: join(launch.dataFolder, 'voice-telemetry.jsonl'),
    logTelemetry: launch.telemetry.logTelemetry,
  })
}

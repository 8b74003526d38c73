/** What a window needs for a spoken conversation: its connection, its cost and its log. Nothing is kept between requests. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import { recordOf } from '../../lib/base/json/fields'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import { createVoiceSession } from '../../lib/voice/session/broker'
import {
  buildVoiceCreditUsage,
  checkVoiceFinalization,
  unknownUsage,
  type VoiceUsageNeeds,
} from '../../lib/voice/session/usage'
import { summarizeVoiceTelemetry } from '../../lib/voice/telemetry/summary'
import { appendVoiceTelemetryEvent, readVoiceTelemetryEvents } from '../../lib/voice/telemetry/voiceLog'

export interface ConversationNeeds extends VoiceUsageNeeds {
  bridge: MainBridge
  logFile: string
  logTelemetry: LogTelemetry
}

export function conversationFeature(needs: ConversationNeeds): void {
  const { bridge, logFile: path, logTelemetry } = needs

  bridge.handle('createVoiceSession', offer =>
    createVoiceSession(needs.mainAccountForRequest, recordOf(offer)),
  )
  bridge.handle('checkVoiceFinalization', asked => checkVoiceFinalization(needs, recordOf(asked).sinceMs))
  bridge.handle('getVoiceCreditUsage', () =>
    buildVoiceCreditUsage(needs).catch(error => unknownUsage(messageOf(error, 'voice usage check failed'))),
  )

  bridge.handle('logVoiceTelemetry', payload =>
    answerOrRefuse(async () => {
      const event = await appendVoiceTelemetryEvent(path, payload)
      const { severity, eventType, runtimeStatus, code, message, recoveryKind, activeProjectName } = event
      logTelemetry(severity === 'error' ? 'voice_error' : 'voice_telemetry', {
        eventType,
        status: event.status ?? runtimeStatus,
        code,
        message,
        recoveryKind,
        activeProjectName,
      })
      return { ok: true, path, event }
    }, 'voice telemetry write failed'),
  )

  bridge.handle('getVoiceTelemetrySummary', async asked => {
    const last = asked?.last ?? 200
    try {
      return { ok: true, path, last, ...summarizeVoiceTelemetry(await readVoiceTelemetryEvents(path, last)) }
    } catch (failure) {
      const error = messageOf(failure, 'voice telemetry read failed')
      return { ok: false, path, last, ...summarizeVoiceTelemetry([]), error }
    }
  })
}

/** Answers the windows about missions: the tool's long runs, and the short ones that a document starts. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { messageOf } from '../../lib/base/errors'
import { recordOf } from '../../lib/base/json/fields'
import { autonomyPolicyRequiredResult } from '../../lib/security/confirmations'
import type { Page, PageMessage } from '../../lib/security/pages'
import { blockRefusal, type MissionBlocks } from '../../lib/tasks/missions/block/missionBlocks'
import type { MissionRuns } from '../../lib/tasks/missions/missionRuns'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { MissionEvent } from '../../types'

export interface MissionsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  hasAutonomyPolicyConfirmation: (payload: unknown, scope: 'mission-run') => boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  runs: MissionRuns
  blocks: MissionBlocks
  logTelemetry: LogTelemetry
}

const UNTRUSTED = 'untrusted sender'

export function missionsFeature(needs: MissionsNeeds): void {
  const { bridge, isTrustedSender, hasAutonomyPolicyConfirmation, runs, blocks } = needs

  bridge.handle('runMission', async (payload, message) => {
    if (!isTrustedSender(message)) return refuse(UNTRUSTED)
    if (!hasAutonomyPolicyConfirmation(payload, 'mission-run')) return autonomyPolicyRequiredResult()
    const root = await needs.safeProjectPathAsync(payload.projectPath)
    if (!root) return refuse('invalid project')
    const tell = (event: MissionEvent) => sendMissionEvent(message.sender, event)
    return answerOrRefuse(() => runs.start(root, payload.missionId, payload.opts, tell))
  })
  bridge.handle('stopMission', (payload, message) =>
    isTrustedSender(message) ? answerOrRefuse(() => runs.stop(payload?.runId)) : refuse(UNTRUSTED),
  )

  bridge.handle('runMissionBlock', (payload, message) =>
    isTrustedSender(message) ? blocks.start(recordOf(payload)) : blockRefusal(UNTRUSTED),
  )
  bridge.handle('getMissionBlockStatus', (payload, message) =>
    isTrustedSender(message) ? blocks.readStatus(recordOf(payload)) : blockRefusal(UNTRUSTED),
  )

  /** Only the window that started a run hears of it. The run goes on without that window. */
  function sendMissionEvent(page: Page, event: MissionEvent): void {
    try {
      bridge.push(page, 'onMissionEvent', event)
    } catch (error) {
      const { missionId, runId } = event
      needs.logTelemetry('renderer_send_failed', {
        backend: 'mission',
        reason: messageOf(error),
        missionId,
        runId,
      })
    }
  }
}

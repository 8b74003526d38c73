/** Listening in the background. Only its requests and its timers are there from the start. */
import { ambientFeature } from '../../features/ambient/ambient'
import { everyNight } from '../../lib/application/nightlyTimer'
import type { Areas } from '..'
import type { AmbientLearningParts } from './learning'

export function assembleAmbient(areas: Areas) {
  const { application, launch, security, windows } = areas
  const { bridge, isTrustedSender, approveReadPath } = security

  let loading: Promise<AmbientLearningParts> | undefined
  const learningParts = (): Promise<AmbientLearningParts> =>
    (loading ??= import('./learning').then(({ assembleAmbientLearning }) =>
      assembleAmbientLearning(areas, ambient.isActive),
    ))

  const ambient = ambientFeature({
    bridge,
    isTrustedSender,
    approveReadPath,
    push: status => bridge.push(windows.pages(), 'onNightModeEvent', status),
    buildService: async onStatus =>
      (await import('./service')).assembleNightModeService(areas, await learningParts(), onStatus),
    learning: async () => (await learningParts()).learning,
    daily: async () => (await learningParts()).daily,
    safeTaskCaptureProjectPathAsync: areas.tasks.safeTaskCaptureProjectPathAsync,
  })

  windows.accompany({
    closed() {
      if (windows.mainAppWindows().length === 0) ambient.endListening('window_closed')
    },
  })
  application.beforeQuit.push(ambient.shutdown)
  launch.boot.afterFirstPaint(ambient.runDaily)
  everyNight(ambient.runDaily)
  return { endListening: ambient.endListening }
}

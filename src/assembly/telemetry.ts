/**
 * What the pages report to the telemetry log, and the sensors that notice a frozen main thread. The log itself is
 * created earlier, at the launch.
 */
import { powerMonitor } from '../../shell'
import { installActivityGate } from '../features/telemetry/activityGate'
import { telemetrySinksFeature } from '../features/telemetry/telemetrySinks'
import { instrumentMainProcessBlockers } from '../lib/telemetry/stalls/blockers'
import { createMainLoopLagMonitor } from '../lib/telemetry/stalls/lagMonitor'
import { openProfiler } from '../lib/telemetry/stalls/profiler'
import type { Areas } from '.'

export function assembleTelemetry({ launch, security, windows }: Areas): void {
  const { bridge, isTrustedSender, stalls } = security
  const { logTelemetry } = launch.telemetry
  telemetrySinksFeature({ bridge, isTrustedSender, logTelemetry })

  instrumentMainProcessBlockers(logTelemetry)
  launch.boot.afterFirstPaint(async () => {
    const profiler = await openProfiler()
    const monitor = createMainLoopLagMonitor({ logTelemetry, stallAttribution: stalls, profiler })
    installActivityGate({ monitor, windows, power: powerMonitor })
  })
}

/** What the pages report to the telemetry log. The log itself is older than any area: it comes with the launch. */
import { telemetrySinksFeature } from '../features/telemetry/telemetrySinks'
import type { Areas } from '.'

export function assembleTelemetry({ launch, security }: Areas): void {
  const { bridge, isTrustedSender } = security
  telemetrySinksFeature({ bridge, isTrustedSender, logTelemetry: launch.telemetry.logTelemetry })
}

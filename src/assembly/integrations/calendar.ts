/** The person's calendars, and the career points shown beside them. */
import { join } from 'node:path'
import { calendarFeature } from '../../features/integrations/calendar'
import { createAppleScriptRunner, createJavaScriptRunner } from '../../lib/base/process/runAppleScript'
import { createDesktopCalendar, type DesktopCalendar } from '../../lib/integrations/calendar/desktopCalendar'
import { type CareerXp, createCareerXp } from '../../lib/integrations/career/careerXp'
import type { Areas } from '..'

export type CalendarArea = DesktopCalendar & CareerXp

export function assembleCalendar(areas: Areas): CalendarArea {
  const { env, home, machine, telemetry } = areas.launch
  const { runProcessCapture, settings } = areas.application
  const { googleCalendarCache, googleMailCache, googleScoped, integrationConnectedHint } = areas.integrations

  const calendar = createDesktopCalendar({
    isMac: machine.platform === 'darwin',
    isDisabled: env.TARQUEN_DISABLE_APPLE_CALENDAR === '1',
    runAppleScript: createAppleScriptRunner(machine, runProcessCapture),
    runJavaScript: createJavaScriptRunner(machine, runProcessCapture),
    caches: { googleCalendarCache, googleMailCache },
    getConfigPayloadAsync: areas.account.getConfigPayloadAsync,
    googleApiJson: areas.backend.googleApiJson,
    integrationConnectedHint,
    noteCalendarSnapshot: areas.notifications.sources.noteCalendarSnapshot,
    logTelemetry: telemetry.logTelemetry,
  })
  const career = createCareerXp({
    home,
    collectionFolder: settings.workspaceFolder || join(home, 'dedir'),
    workingFolder: settings.workspaceFolder || process.cwd(),
    safeProjectPathAsync: areas.projects.safeProjectPathAsync,
    nuvroCli: areas.productCli.nuvroCli,
  })
  calendarFeature({ bridge: areas.security.bridge, googleScoped, calendar, career })
  return { ...calendar, ...career }
}

import type { Fields } from '../../../base/json/fields'
import { appleScriptDate } from '../../../base/text/appleScript'
import { localDateFormat } from '../../../base/text/localFormat'
import type { Desktop } from '../desktop'
import { quoted, tell } from '../mac/appleScript'
import { openMacApplication } from '../opening/apps'
import type { Done } from '../outcome'
import { asText } from '../words'

const app = 'Reminders'
const moment = localDateFormat({
  weekday: 'long',
  day: 'numeric',
  month: 'long',
  hour: 'numeric',
  minute: '2-digit',
})

export const openReminders = (desktop: Desktop): Promise<Done> => openMacApplication(desktop, app)

export async function createReminder(
  desktop: Desktop,
  { title, dueAtIso, openAfterCreate }: Fields,
): Promise<Done> {
  const name = asText(title).slice(0, 240) || 'Reminder'
  const due = appleScriptDate('dueDate', asText(dueAtIso))
  const script = [
    ...due,
    ...tell(
      app,
      'activate',
      `set newReminder to make new reminder with properties {name:${quoted(name)}}`,
      ...(due.length > 0 ? ['set remind me date of newReminder to dueDate'] : []),
      'return name of newReminder',
    ),
  ]
  const created = await desktop.mac.script(script, 10_000, { app })
  // The reminder exists even if this fails.
  if (openAfterCreate) await openReminders(desktop).catch(() => {})
  // Says the time: else a misheard one would show only when no alert comes.
  const when = dueAtIso ? ` It is due ${moment(Date.parse(asText(dueAtIso)))}.` : ''
  return {
    message: `Created reminder: ${created || name}.${when}`,
    app,
    observed: { dueAtIso: dueAtIso ?? null },
  }
}

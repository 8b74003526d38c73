/** Which application is in front, and which windows are open. */
import type { Desktop } from '../desktop'
import { FRONT_PROCESS, systemEvents } from '../mac/appleScript'
import type { Done } from '../outcome'
import { joinLines, linesOf } from '../words'

const WHAT_IS_OPEN = systemEvents(
  `set frontProcess to ${FRONT_PROCESS}`,
  'set frontTitle to ""',
  'try',
  'set frontTitle to name of front window of frontProcess',
  'end try',
  'if frontTitle is missing value then set frontTitle to ""',
  'set appNames to {}',
  'set windowNames to {}',
  'repeat with appProcess in (every application process whose background only is false)',
  'set appName to name of appProcess',
  'set end of appNames to appName',
  'try',
  'repeat with appWindow in windows of appProcess',
  'set windowName to name of appWindow',
  'if windowName is not missing value and windowName is not "" then set end of windowNames to appName & ": " & windowName',
  'end repeat',
  'end try',
  'end repeat',
  `set AppleScript's text item delimiters to " | "`,
  'return (name of frontProcess) & linefeed & frontTitle & linefeed & (appNames as text) & linefeed & (windowNames as text)',
)

export async function getVoiceComputerStatus({ mac }: Desktop) {
  const [front, frontWindowTitle = '', apps, windows] = linesOf(await mac.script(WHAT_IS_OPEN, 5000))
  const appNames = piecesOf(apps)
  const [frontApp, openWindows] = [front || 'Unknown app', windowsOf(appNames, windows).slice(0, 12)]
  const place = `You are in ${frontApp}${frontWindowTitle && `, window "${frontWindowTitle}"`}.`
  return {
    message: openWindows.length > 0 ? `${place} Open windows include ${firstFour(openWindows)}.` : place,
    observed: { frontApp, frontWindowTitle, runningApps: appNames.slice(0, 12), openWindows },
  }
}

export async function copyVoiceWindowContext(desktop: Desktop): Promise<Done> {
  const { frontApp, frontWindowTitle, openWindows } = (await getVoiceComputerStatus(desktop)).observed
  const text = joinLines(
    [
      frontWindowTitle ? `Current window: ${frontApp} - ${frontWindowTitle}` : `Current app: ${frontApp}`,
      openWindows.length > 0 && `Open windows: ${firstFour(openWindows)}`,
    ],
    600,
  )
  await desktop.clipboard.writeText(text)
  return {
    message: 'Copied current window context.',
    observed: { frontApp, frontWindowTitle, characterCount: text.length },
  }
}

const piecesOf = (line = '') =>
  line
    .split('|')
    .map(piece => piece.trim())
    .filter(Boolean)

/** Each window begins with the name of its application. Other pieces are the rest of a title with a bar in it. */
function windowsOf(appNames: string[], line: string | undefined): string[] {
  const windows: string[] = []
  for (const piece of piecesOf(line))
    if (windows.length === 0 || appNames.some(app => piece.startsWith(`${app}: `))) windows.push(piece)
    else windows.push(`${windows.pop()} | ${piece}`)
  return windows
}

const firstFour = (windows: string[]) => windows.slice(0, 4).join('; ')

import { escapeAppleScriptString } from '../../../base/text/appleScript'
import { runScript } from '../runScript'
import type { LaneContext } from '../session'

const BROWSERS = [
  {
    name: 'chrome',
    app: 'Google Chrome',
    title: 'title',
    show: 'set active tab index of theWindow to place',
  },
  { name: 'safari', app: 'Safari', title: 'name', show: 'set current tab of theWindow to theTab' },
]

/** A script of its own for each, compiled only when that browser runs: one that isn't installed is never named. */
const searches = BROWSERS.map(({ name, app, title, show }) => {
  const search = `on run {wanted}
    tell application "${app}"
      repeat with theWindow in windows
        repeat with place from 1 to count of tabs of theWindow
          set theTab to tab place of theWindow
          set found to (${title} of theTab) as text
          if found contains wanted or (URL of theTab as text) contains wanted then
            ${show}
            set index of theWindow to 1
            activate
            return "${name}:" & found
          end if
        end repeat
      end repeat
    end tell
    return "missing"
  end run`
  const lines = search.split('\n').map(line => escapeAppleScriptString(line, 0))
  return `    if answer is "missing" and runningApps contains "${app}" then
      set answer to run script "${lines.join('\\n')}" with parameters argv
    end if`
})

const TAB_SCRIPT = `on run argv
  set answer to "missing"
  try
    tell application "System Events" to set runningApps to name of every application process
${searches.join('\n')}
  on error complaint
    return "error: " & complaint
  end try
  return answer
end run`

/** Brings forward the first tab whose title or address holds these words. Answers "<browser>:<title>" or "missing". */
export const switchTab = (context: LaneContext, words: string): Promise<string> =>
  runScript(context, TAB_SCRIPT, [words], 10_000)

/** The YouTube tabs of the person's own Chrome, which has to allow scripts from Apple Events. */
import { runScript } from '../runScript'
import type { LaneContext } from '../session'

const WATCH_PAGE = 'youtube.com/watch'

export const videoAddress = (id: string, marker: string): string =>
  `https://www.${WATCH_PAGE}?v=${id}&ambient=${marker}`

const CHROME_SCRIPT = `on video(theTab, call)
  tell application "Google Chrome"
    return execute theTab javascript ("(v => v ? String(v." & call & ") : '')(document.querySelector('video'))")
  end tell
end video

on run argv
  set theMode to item 1 of argv
  set wanted to item 2 of argv
  set wasPlaying to ""
  if application "Google Chrome" is running then
    tell application "Google Chrome"
      if theMode is "resume" and wanted is "" then
        try
          set theTab to active tab of front window
          if URL of theTab contains "${WATCH_PAGE}" and my video(theTab, "paused") is "true" then
            my video(theTab, "play()")
            return "resumed " & URL of theTab
          end if
        end try
      end if
      repeat with theWindow in windows
        set theTabs to {}
        try
          if mode of theWindow is not "incognito" then set theTabs to tabs of theWindow
        end try
        repeat with theTab in theTabs
          try
            set theAddress to URL of theTab
            if theAddress contains "${WATCH_PAGE}" and (wanted is "" or theAddress contains wanted) then
              if theMode is "pause" then
                if wasPlaying is "" and my video(theTab, "paused") is "false" then set wasPlaying to theAddress
                my video(theTab, "pause()")
              else if theMode is "resume" and (wanted is not "" or my video(theTab, "paused") is "true") then
                my video(theTab, "play()")
                return "resumed " & theAddress
              else if theMode is "close" and wanted is not "" then
                close theTab
                return "closed"
              end if
            end if
          on error complaint number errorCode
            if errorCode is not -1728 and complaint does not contain "Can't get" then return "error: " & complaint
          end try
        end repeat
      end repeat
    end tell
  end if
  if theMode is "pause" then return wasPlaying
  return "missing"
end run`

/**
 * Works on the tabs whose address holds the target, or on any. A pause answers the address that was playing, a resume
 * "resumed <address>"; "missing" means that there was no such tab.
 */
export const chromeCtl = (context: LaneContext, mode: 'pause' | 'resume' | 'close', target = '') =>
  runScript(context, CHROME_SCRIPT, [mode, target], 15_000)

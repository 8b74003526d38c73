import { isEngineCommand } from './engineCommand'

export const NUVRO_BROWSER_PREFERENCE_REMINDER = `<system-reminder>
Inside Nuvro Desktop, prefer the nuvro-browser tools (browser_open, browser_read, browser_find, browser_click, browser_type, browser_press, browser_scroll, browser_back, browser_screenshot) by default for web browsing, opening URLs, reading pages, clicking, and filling forms in the live Nuvro browser panel beside this chat. Run interactive browser and lookup requests directly in this chat turn yourself: do NOT create a background task or spawn a subagent unless the user explicitly asks to create a task or delegate. External Google Chrome tools remain available whenever the user asks for Chrome or needs an existing Chrome login.
</system-reminder>`

/** Tells an engine on this computer of the browser beside the chat. */
export function withNuvroBrowserPreference(message: string): string {
  if (!message.trim() || isEngineCommand(message)) return message
  return `${NUVRO_BROWSER_PREFERENCE_REMINDER}\n\n---\n\n${message}`
}

/**
 * Opens links on a Mac with the right browser. macOS knows an application by its name, whoever started it. If we draw
 * our windows with the same browser that the person uses, `open` may pass a link to ours, which closes it again.
 * Another instance of that browser, started without our profile, passes it to the person's.
 */
import { personsBrowser } from './browser/handOn'
import { type Command, macOpen, macScript, outputOf } from './command'
import { ownBrowser } from './ownBrowser'

const APPLICATION_FOR = `
ObjC.import('AppKit')
function run([link, id]) {
  const { sharedWorkspace } = $.NSWorkspace
  const found = id
    ? sharedWorkspace.URLForApplicationWithBundleIdentifier(id)
    : sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString(link))
  return found.isNil() ? '' : found.path.js
}`

/**
 * Returns the command that opens a link with the application of the given bundle id, or else with the person's default.
 * Earlier versions of macOS can't read an address with characters such as a bar or a bracket, so only its origin is
 * looked up.
 */
export async function macLinkOpener(link: string, id = '', program = ownBrowser()): Promise<Command> {
  const ordinary = id ? macOpen('-b', id, link) : macOpen(link)
  if (!program || !/^https?:/.test(link)) return ordinary
  const application = await outputOf(macScript(APPLICATION_FOR, new URL(link).origin, id)).catch(() => '')
  return application.trim() && program.startsWith(`${application.trim()}/`)
    ? personsBrowser(program, link)
    : ordinary
}

/**
 * macOS knows an application by its name, whoever started it. While we draw our windows with the browser that the person
 * uses too, `open` may hand a link to ours, where it is closed again. Another instance of that browser, started without
 * our profile, takes it to the person's.
 */
import { personsBrowser } from './browser/handOn'
import { type Command, macScript, outputOf } from './command'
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
 * With the application of that bundle id, else with the person's own choice. Earlier versions of macOS read no address that
 * holds signs such as a bar or a bracket, so they are asked about its beginning.
 */
export async function macLinkOpener(link: string, id = '', program = ownBrowser()): Promise<Command> {
  const ordinary = { program: 'open', args: id ? ['-b', id, link] : [link] }
  if (!program || !/^https?:/.test(link)) return ordinary
  const application = await outputOf(macScript(APPLICATION_FOR, new URL(link).origin, id)).catch(() => '')
  return application.trim() && program.startsWith(`${application.trim()}/`)
    ? personsBrowser(program, link)
    : ordinary
}

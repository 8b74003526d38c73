/**
 * A Mac hands the links of a scheme only to a bundled application, which ours isn't. So a small AppleScript application
 * takes them and starts us with the link, as other systems do by themselves.
 */
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ignoreFailure } from '../base/async/outcomes'
import { singleFlight } from '../base/async/singleFlight'
import { readTextOrEmpty } from '../base/files/fileProbes'
import type { Machine } from '../base/machine'
import type { RunProcessCapture } from '../base/process/runProcessCapture'
import { escapeAppleScriptString } from '../base/text/appleScript'
import { shellQuote } from '../base/text/shellQuote'

export interface MacLinksNeeds {
  machine: Machine
  /** Where the small application lies. */
  folder: string
  /** What starts this application; the link follows as one more argument. */
  command: readonly string[]
  runProcessCapture: RunProcessCapture
}

const URL_TYPES = [{ CFBundleURLName: 'Nuvro sign-in', CFBundleURLSchemes: ['nuvro'] }]
/** It has no window and no place in the Dock. */
const PROPERTIES = [
  ['CFBundleIdentifier', '-string', 'nuvro.links'],
  ['CFBundleURLTypes', '-json', JSON.stringify(URL_TYPES)],
  ['LSUIElement', '-bool', 'true'],
]

export function createMacLinks({ machine, folder, command, runProcessCapture }: MacLinksNeeds) {
  const bundle = join(folder, 'Nuvro Links.app')
  const source = linkScript(command)
  const sourceIn = (application: string) => join(application, 'Contents/Resources/links.applescript')

  async function run(program: string, ...args: string[]): Promise<void> {
    const { ok, stderr } = await runProcessCapture(machine.program(program), args, { timeoutMs: 20_000 })
    if (!ok) throw new Error(stderr)
  }

  async function build(): Promise<void> {
    const unfinished = join(folder, 'Nuvro Links.new.app')
    const script = join(folder, 'links.applescript')
    await rm(unfinished, { recursive: true, force: true })
    await mkdir(folder, { recursive: true })
    await writeFile(script, source)
    await run('/usr/bin/osacompile', '-o', unfinished, script)
    for (const property of PROPERTIES)
      await run('/usr/bin/plutil', '-replace', ...property, join(unfinished, 'Contents/Info.plist'))
    await rename(script, sourceIn(unfinished))
    // The changes broke its seal. Not every Mac can renew that, and most open it all the same.
    await run('/usr/bin/codesign', '--force', '--sign', '-', unfinished).catch(() => {})
    await rm(bundle, { recursive: true, force: true })
    await rename(unfinished, bundle)
    // The system learns of an application's links when it is opened. This one ends at once.
    await run('/usr/bin/open', '-g', '-j', bundle)
  }

  /** Sees to it that the links come here. False when they don't, and the person has to bring the code. */
  return singleFlight(async (): Promise<boolean> => {
    if (machine.platform !== 'darwin') return true
    try {
      if ((await readTextOrEmpty(sourceIn(bundle))) === source) return true
      await build()
      return true
    } catch {
      // The next sign-in tries again.
      await ignoreFailure(() => rm(bundle, { recursive: true, force: true }))
      return false
    }
  })
}

/** `quoted form` makes one word of the link for the shell, whatever it holds. */
const linkScript = (command: readonly string[]) => `on open location theLink
	if theLink does not start with "nuvro://" then return
	do shell script "${escapeAppleScriptString(command.map(shellQuote).join(' '), 0)} " & quoted form of theLink & " > /dev/null 2>&1 &"
end open location
`

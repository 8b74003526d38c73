/** Command lines of the product's tool, ready to paste: for people, and for the prompts of engines. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { AppRuntime } from './cliLaunch'
import { type CliLocation, isEntryScript } from './cliLocation'

/** The application's own search in the person's skills. */
const SKILLS_SCRIPT = join('dist', 'scripts', 'cursor-nuvro-skills.js')
const WITHOUT_UPDATE_CHECK = 'NUVRO_SKIP_UPDATE_CHECK=1'

export interface CommandLinesNeeds {
  home: string
  appFolder: string
  location: CliLocation
  appRuntime: AppRuntime
}

export function createCliCommandLines(needs: CommandLinesNeeds) {
  const { home, appFolder, location, appRuntime } = needs

  /** A path as people write it, with "~" for the home folder. */
  function displayHomePath(text: string): string {
    const path = text.trim()
    const folder = home.replace(/\/+$/, '')
    if (!folder || (path !== folder && !path.startsWith(`${folder}/`))) return path
    return `~${path.slice(folder.length)}`
  }

  function toolCommand(): string {
    const path = location.nuvroCliBin()
    if (!isEntryScript(path)) return displayHomePath(path)
    if (!location.isBundledNuvroCli(path)) return `node ${displayHomePath(path)}`
    const variables = Object.entries(appRuntime.env).map(([name, value]) => `${name}=${value}`)
    return [...variables, `"${appRuntime.command}"`, `"${path}"`].join(' ')
  }

  /** Arguments stay as they are: whoever needs quotes puts them in. */
  const formatNuvroCliCommand = (args: string[] = []): string =>
    [WITHOUT_UPDATE_CHECK, toolCommand(), args.join(' ').trim()].filter(Boolean).join(' ')

  const resolveCursorNuvroSkillsScript = (): string => {
    const script = join(appFolder, SKILLS_SCRIPT)
    return existsSync(script) ? script : ''
  }

  return {
    displayHomePath,
    formatNuvroCliCommand,
    resolveCursorNuvroSkillsScript,

    /** What the Cursor engine is told about calendar and skills. */
    buildCursorCliHints() {
      const script = resolveCursorNuvroSkillsScript()
      return {
        calendarToday: formatNuvroCliCommand(['calendar today']),
        calendarSearch: formatNuvroCliCommand([
          'calendar search "<query>" --days 30 --limit 5 --timeout-ms 10000 --json',
        ]),
        skillSearch:
          script &&
          `${WITHOUT_UPDATE_CHECK} node ${displayHomePath(script)} --search "<query>" --limit 3 --json`,
      }
    },
  }
}

/** The tools as short commands, for an engine that has only a shell. */
import { appPaneCli } from '../../../apps/panes/appPaneTool'
import type { Fields } from '../../../base/json/fields'

const COMMANDS =
  'Commands: open <url> [--new-tab], tab <n>, read, find <words>, click <n>, type <n> <text> [--submit], press <key>, scroll <up|down>, back, handoff <teammate> <ask>, handoff-status <id>'

/** The call that these words mean. Throws the usage if they mean none. */
export function parseBrowserCommand(given: string[]): { name: string; args: Fields } {
  if (given[0] === 'app') return appPaneCli(given.slice(1))
  const { words, new_tab, submit, from, project_path } = takeFlags(given)
  const [command = '', first = '', ...more] = words
  const number = /^\d+$/.test(first) && Number(first)
  const rest = more.join(' ')

  switch (command.toLowerCase()) {
    case 'open':
      return {
        name: 'browser_open',
        args: { url: first || usage('browser open <url> [--new-tab]'), new_tab },
      }
    case 'tab':
      return { name: 'browser_open', args: { tab: number || usage('browser tab <number>') } }
    case 'read':
    case 'tabs':
      return { name: 'browser_read', args: {} }
    case 'find':
      return {
        name: 'browser_find',
        args: { text: `${first} ${rest}`.trim() || usage('browser find <words>') },
      }
    case 'click':
      return { name: 'browser_click', args: { ref: number || usage('browser click <number>') } }
    case 'type': {
      const ref = number || usage('browser type <number> <text> [--submit]')
      return { name: 'browser_type', args: { ref, text: rest, submit } }
    }
    case 'press':
      return { name: 'browser_press', args: { key: first || usage('browser press <KeyName>') } }
    case 'scroll':
      return { name: 'browser_scroll', args: { direction: first === 'up' ? 'up' : 'down' } }
    case 'back':
      return { name: 'browser_back', args: {} }
    case 'handoff': {
      const ask =
        rest.trim() || usage('handoff <teammate> <what to do> [--from <your team name>] [--project <folder>]')
      return { name: 'team_handoff', args: { to: first, ask, from, project_path } }
    }
    case 'handoff-status': {
      const id = first || usage('handoff-status <id> [--project <folder>]')
      return { name: 'team_handoff_status', args: { id, project_path } }
    }
    default:
      throw new Error(COMMANDS)
  }
}

/** Only these four are flags, in any position: other words with dashes are text to type. */
function takeFlags([...given]: string[]) {
  const words: string[] = []
  const flags: { new_tab?: true; submit?: true; from?: string; project_path?: string } = {}
  for (let word = given.shift(); word !== undefined; word = given.shift()) {
    if (word === '--new-tab') flags.new_tab = true
    else if (word === '--submit') flags.submit = true
    else if (word === '--from') flags.from = given.shift()
    else if (word === '--project') flags.project_path = given.shift()
    else words.push(word)
  }
  return { words, ...flags }
}

function usage(form: string): never {
  throw new Error(`Usage: ${form}`)
}

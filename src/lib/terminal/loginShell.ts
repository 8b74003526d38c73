import { isAbsolute } from 'node:path'
import { runsOnWindows } from '../base/machine'

export const TERMINAL_NAME = 'xterm-256color'

/**
 * Variables that launchers set for their own child processes. In a person's shell, they would remove colours and change
 * how programs start. The later ones tell of the terminal in which we were started: a Mac's shell would take ours for
 * that one, greet with "Restored session" and mix up their histories, and tmux would refuse to start in itself.
 */
const WITHHELD = new Set([
  ...['ELECTRON_RUN_AS_NODE', 'NODE', 'NO_COLOR', 'FORCE_COLOR', 'NODE_DISABLE_COLORS'],
  ...['TERM_PROGRAM', 'TERM_PROGRAM_VERSION', 'TERM_SESSION_ID', 'TMUX', 'TMUX_PANE'],
])

/** `npm start` names vi where the person has chosen no editor, and git would no longer open the system's usual one. */
const WITHHELD_VALUES = new Set(['CLICOLOR=0', 'EDITOR=vi'])

export interface LoginShell {
  command: string
  args: string[]
  env: NodeJS.ProcessEnv
}

/** With those of `npm start`, nvm refuses to work. The shell sets the person's own anew. */
const NPM = /^npm_/

export function loginShell(inherited: NodeJS.ProcessEnv): LoginShell {
  const kept = Object.entries(inherited).filter(
    ([name, value]) => !WITHHELD.has(name) && !NPM.test(name) && !WITHHELD_VALUES.has(`${name}=${value}`),
  )
  const env = { ...Object.fromEntries(kept), TERM: TERMINAL_NAME, COLORTERM: 'truecolor' }
  const { SHELL = '', ComSpec } = inherited
  return runsOnWindows
    ? { command: ComSpec || 'cmd.exe', args: [], env }
    : { command: isAbsolute(SHELL) ? SHELL : '/bin/sh', args: ['-l'], env }
}

import { SquareTerminal } from 'lucide-react'
import type { Contribution, Workbench } from '../frame'
import { TERMINAL_SHORTCUT, TerminalLauncher, TerminalPanel } from './TerminalPanel'

const toggle = ({ panels }: Workbench) => panels.toggle('terminal')

export const contribution: Contribution = {
  panels: [
    {
      id: 'terminal',
      title: 'Terminals',
      width: { preferred: 680, min: 324 },
      staysMounted: true,
      Content: TerminalPanel,
    },
  ],
  topBarItems: [TerminalLauncher],
  shortcuts: [{ key: '`', run: toggle }],
  commands: [
    { label: 'Show or hide the terminal', Icon: SquareTerminal, shortcut: TERMINAL_SHORTCUT, run: toggle },
  ],
}

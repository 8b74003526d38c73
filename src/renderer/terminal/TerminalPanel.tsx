import { SquareTerminal } from 'lucide-react'
import { Launcher, useActiveProject, usePlace, useWorkbench } from '../frame'
import { lazyView } from '../ui'

/** Control even on a Mac, where Command with this key switches windows. */
export const TERMINAL_SHORTCUT = 'Ctrl+`'

const TerminalPane = lazyView(async () => (await import('./TerminalPane')).TerminalPane)

const useIsOpen = () => usePlace(place => place.panels.includes('terminal'))

export function TerminalPanel({ onClose }: { onClose: () => void }) {
  const project = useActiveProject()
  return <TerminalPane projectPath={project?.path || null} active={useIsOpen()} onHide={onClose} />
}

export function TerminalLauncher() {
  const { panels } = useWorkbench()
  return (
    <Launcher
      label="Terminal"
      title={`Terminal (${TERMINAL_SHORTCUT})`}
      icon={<SquareTerminal />}
      active={useIsOpen()}
      onClick={() => panels.toggle('terminal')}
    />
  )
}

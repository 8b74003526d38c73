import { Globe } from 'lucide-react'
import { Launcher, shortcut, usePlace, useWorkbench } from '../frame'
import { lazyView } from '../ui'
import { browserOf } from './model/browser'

export const BrowserPanel = lazyView(async () => (await import('./pane/BrowserPane')).BrowserPane)

export function BrowserLauncher() {
  const workbench = useWorkbench()
  return (
    <Launcher
      label="Browser"
      title={`Browser (${shortcut('B', { shift: true })})`}
      icon={<Globe />}
      active={usePlace(place => place.panels.includes('browser'))}
      onClick={() => browserOf(workbench).toggle()}
    />
  )
}

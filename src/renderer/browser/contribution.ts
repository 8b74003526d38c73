import { Gauge, Globe } from 'lucide-react'
import { type Contribution, shortcut } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { BrowserLauncher, BrowserPanel } from './BrowserPanel'
import { browserOf } from './model/browser'
import { PANE_WIDTH, paneWidth } from './model/paneWidth'

export const contribution: Contribution = {
  panels: [
    { id: 'browser', title: 'Browser', width: PANE_WIDTH, chosenWidth: paneWidth, Content: BrowserPanel },
  ],
  topBarItems: [BrowserLauncher],
  shortcuts: [
    { key: 'b', shift: true, run: workbench => browserOf(workbench).toggle() },
    { key: 'l', run: workbench => browserOf(workbench).goToAddress() },
  ],
  commands: [
    {
      label: 'Show or hide the browser',
      Icon: Globe,
      shortcut: shortcut('B', { shift: true }),
      run: workbench => browserOf(workbench).toggle(),
    },
    {
      label: 'Open the token dashboard',
      Icon: Gauge,
      run: async workbench =>
        (await import('./tokenDashboard')).tokenDashboardOf(workbench).openTokenDashboardView(),
    },
  ],
  settings: [
    settingsBlock('computer', async () => (await import('./jobs/MacBrowserJobsPanel')).MacBrowserJobsPanel),
  ],
  // Started at once: an engine may need the browser, or a page may ask something, while the pane is closed.
  start: browserOf,
}

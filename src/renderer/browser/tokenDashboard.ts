import { singleFlight } from '../../lib/base/async/singleFlight'
import { accountOf } from '../account/accountOf'
import { perWindow, showNotice } from '../frame'
import { browserOf } from './model/browser'
import { openTokenUsageTab, TOO_MANY_TABS } from './tokenUsageTab'

export const tokenDashboardOf = perWindow(workbench => ({
  openTokenDashboardView: singleFlight(async () => {
    const appUrl = accountOf(workbench).state.getState().config?.appUrl ?? ''
    const opened = await openTokenUsageTab(workbench.bridge, appUrl)
    if (!opened.ok) {
      const why = opened.reason === 'tab_cap' ? TOO_MANY_TABS : 'Could not open the token dashboard.'
      return showNotice(workbench, 'Token dashboard', why)
    }
    workbench.dialogs.close('desktopOrb')
    workbench.panels.close('files')
    browserOf(workbench).showWebTab()
  }),
}))

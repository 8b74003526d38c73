import { lazyView } from '../ui'
import { Launchers } from './launchers/Launchers'
import { isOffered } from './launchers/offeredViews'
import { Notice } from './Notice'
import type { Contribution } from './slots/contribution'
import { whileOpen } from './workbench/whileOpen'

export const contribution: Contribution = {
  topBarItems: [Launchers],
  overlays: [
    Notice,
    whileOpen(
      'palette',
      lazyView(async () => (await import('./palette/CommandPalette')).CommandPalette),
    ),
  ],
  shortcuts: [
    { key: 'k', run: ({ dialogs }) => dialogs.open('palette') },
    {
      key: 'o',
      alt: true,
      run: ({ navigation, slots }) => isOffered(slots, 'gmOrb') && navigation.go({ mainView: 'gmOrb' }),
    },
  ],
}

import { CircleDot } from 'lucide-react'
import { type Contribution, whileOpen } from '../../frame'
import { lazyView } from '../../ui'

export const contribution: Contribution = {
  views: {
    gmOrb: lazyView(async () => (await import('./GmOrbTab')).GmOrbTab),
    orb: lazyView(async () => (await import('../view/OrbView')).OrbView),
  },
  overlays: [
    whileOpen(
      'desktopOrb',
      lazyView(async () => (await import('../desktop/DesktopOrb')).DesktopOrb),
    ),
  ],
  // A narrow window has no launcher for the Option-click that opens it.
  commands: [{ label: 'Desktop orb', Icon: CircleDot, run: ({ dialogs }) => dialogs.open('desktopOrb') }],
  start({ bridge, navigation }) {
    const showOrbTab = () => navigation.go({ mainView: 'gmOrb' })
    bridge.onOrbOpenRequest(showOrbTab)
    window.addEventListener('tarquen:open-orb', showOrbTab)
  },
}

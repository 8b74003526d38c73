import { CircleDot } from 'lucide-react'
import { type Contribution, type Workbench, whileOpen } from '../../frame'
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
  // A narrow window has no launcher to Option-click.
  commands: [{ label: 'Desktop orb', Icon: CircleDot, run: ({ dialogs }) => dialogs.open('desktopOrb') }],
  start(workbench) {
    workbench.bridge.onOrbOpenRequest(() => void showOrbTab(workbench))
    window.addEventListener('tarquen:open-orb', () => void showOrbTab(workbench))
  },
}

async function showOrbTab({ navigation, hasOpened }: Workbench): Promise<void> {
  await hasOpened
  navigation.go({ mainView: 'gmOrb' })
}

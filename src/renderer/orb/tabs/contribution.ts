import { CircleDot } from 'lucide-react'
import { type Contribution, type Workbench, whileOpen } from '../../frame'
import { nowhere } from '../../frame/navigation/navigation'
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
    workbench.bridge.onOrbOpenRequest(() => showOrbTab(workbench))
    window.addEventListener('tarquen:open-orb', () => showOrbTab(workbench))
  },
}

function showOrbTab({ navigation }: Workbench): void {
  const go = () => navigation.go({ mainView: 'gmOrb' })
  if (navigation.state.getState().place !== nowhere) return void go()
  // A window that was opened for this first goes to where it begins.
  const stopWaiting = navigation.state.subscribe(() => {
    stopWaiting()
    queueMicrotask(go)
  })
}

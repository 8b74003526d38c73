import { ArrowLeftRight, Brain, FolderPlus } from 'lucide-react'
import { type Contribution, whileOpen } from '../frame'
import { lazyView } from '../ui'
import { BrainButton } from './brain/BrainButton'
import { PermissionMoment, permissionMomentOf } from './permissionMoment/PermissionMoment'
import { ProjectSwitcher, SWITCHER_KEYS } from './switcher/ProjectSwitcher'

export const contribution: Contribution = {
  topBarItems: [ProjectSwitcher, BrainButton],
  panels: [
    {
      id: 'project-brain',
      title: 'Nuvro Intelligence',
      width: { preferred: 320, min: 260 },
      Content: lazyView(async () => (await import('./brain/NuvroPanel')).NuvroPanel),
    },
  ],
  overlays: [
    whileOpen(
      'projectPicker',
      lazyView(async () => (await import('./picker/ProjectPicker')).default),
    ),
    PermissionMoment,
  ],
  shortcuts: [{ key: 'p', shift: true, run: ({ dialogs }) => dialogs.toggle('projectSwitcher') }],
  commands: [
    {
      label: 'Show or hide the project brain',
      Icon: Brain,
      run: ({ panels }) => panels.toggle('project-brain'),
    },
    { label: 'Add project', Icon: FolderPlus, run: ({ dialogs }) => dialogs.open('projectPicker') },
    {
      label: 'Switch project',
      Icon: ArrowLeftRight,
      shortcut: SWITCHER_KEYS,
      run: ({ dialogs }) => dialogs.open('projectSwitcher'),
    },
  ],
  chatHooks: workbench => ({
    showPermissionMoment: moment => permissionMomentOf(workbench).setState({ moment }),
  }),
}

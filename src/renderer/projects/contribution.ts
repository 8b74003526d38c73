import { ArrowLeftRight, FolderPlus } from 'lucide-react'
import { type Contribution, whileOpen } from '../frame'
import { lazyView } from '../ui'
import { PermissionMoment, permissionMomentOf } from './permissionMoment/PermissionMoment'
import { ProjectSwitcher, SWITCHER_KEYS } from './switcher/ProjectSwitcher'

export const contribution: Contribution = {
  topBarItems: [ProjectSwitcher],
  overlays: [
    whileOpen(
      'projectPicker',
      lazyView(async () => (await import('./picker/ProjectPicker')).default),
    ),
    PermissionMoment,
  ],
  shortcuts: [{ key: 'p', shift: true, run: ({ dialogs }) => dialogs.toggle('projectSwitcher') }],
  commands: [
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

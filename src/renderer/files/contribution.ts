import { Folder } from 'lucide-react'
import { type Contribution, shortcut, type Workbench } from '../frame'
import { CHAT_TOGGLE_KEY } from './ChatToggle'
import { FilesLauncher } from './FilesLauncher'
import { FilesPanel } from './FilesPanel'
import { hiddenChatOf } from './hiddenChat'
import { PANEL_WIDTH, readSavedPlace, savePlace } from './model/savedPlace'

const toggleFileBrowser = ({ panels }: Workbench) => panels.toggle('files')

export const contribution: Contribution = {
  panels: [
    {
      id: 'files',
      title: 'Files',
      width: PANEL_WIDTH,
      chosenWidth: {
        max: PANEL_WIDTH.max,
        read: () => readSavedPlace().panelWidth,
        write: panelWidth => savePlace({ panelWidth }),
      },
      closesWithTab: true,
      Content: FilesPanel,
    },
  ],
  topBarItems: [FilesLauncher],
  shortcuts: [
    { key: 'i', run: toggleFileBrowser },
    { key: CHAT_TOGGLE_KEY, run: workbench => hiddenChatOf(workbench).toggle() },
  ],
  commands: [
    { label: 'Show or hide project files', Icon: Folder, shortcut: shortcut('I'), run: toggleFileBrowser },
  ],
}

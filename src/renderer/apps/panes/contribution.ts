import { LayoutGrid } from 'lucide-react'
import type { Contribution } from '../../frame'
import { lazyView } from '../../ui'
import { appPaneChatHooks } from './chatHooks'

export const contribution: Contribution = {
  panels: [
    {
      id: 'side-apps',
      title: 'App pane',
      width: { preferred: 520, min: 320 },
      Content: lazyView(async () => (await import('./AppPane')).AppPane),
    },
  ],
  commands: [
    {
      label: 'Show or hide apps beside the chat',
      Icon: LayoutGrid,
      run: ({ panels }) => panels.toggle('side-apps'),
    },
  ],
  chatHooks: appPaneChatHooks,
}

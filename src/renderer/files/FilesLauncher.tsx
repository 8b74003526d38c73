import { useChatState } from '../chat/model'
import { ThreadChromeActions } from '../chat/thread'
import { showsChat, useActiveProject, usePlace, useWorkbench } from '../frame'

export function FilesLauncher() {
  const { listActions, panels } = useWorkbench()
  const project = useActiveProject()
  const { mainView, threadId, panels: open } = usePlace(place => place)
  const sending = useChatState(state => state.runningThreads.has(threadId))
  if (!showsChat(mainView)) return null
  return (
    <ThreadChromeActions
      activeProjectId={project?.id}
      activeWorkingDirectory={project?.path}
      cwdLabel={project?.name}
      sending={sending}
      fileBrowserCollapsed={!open.includes('files')}
      onChooseWorkingDirectory={listActions.addFolder}
      onToggleFiles={() => panels.toggle('files')}
    />
  )
}

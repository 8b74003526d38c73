import { browserOf } from '../../browser/model/browser'
import { documentsOf, useDocumentsInChat } from '../../docs'
import { showNotice, useWorkbench } from '../../frame'
import { useStableCallback } from '../../ui'
import { deskThreadsOf } from '../desks/deskThreads'

/** For a `ThreadView`: documents, web pages and transcripts open beside the chat, and a task in a chat of its own. */
export function useChatLinks(projectPath: string) {
  const workbench = useWorkbench()
  const { links, onApplyToDoc } = useDocumentsInChat(projectPath)
  return {
    links: { ...links, onWebPageOpened: browserOf(workbench).showWebTab },
    onApplyToDoc,
    onAmbientOpenTranscript: useStableCallback((path: string) =>
      documentsOf(workbench)
        .openMarkdownPath(path)
        .catch((error: Error) => showNotice(workbench, 'The transcript could not be opened', error.message)),
    ),
    onAmbientOpenTask: useStableCallback((taskId: string, taskTitle: string) => {
      const project = workbench.projects.state.getState().list?.find(({ path }) => path === projectPath)
      return deskThreadsOf(workbench).openTaskThread(project?.id, { taskId, taskTitle })
    }),
  }
}

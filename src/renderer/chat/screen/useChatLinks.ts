import { browserOf } from '../../browser/model/browser'
import { useDocumentsInChat } from '../../docs'
import { useWorkbench } from '../../frame'

/** For a `ThreadView`: documents and web pages open beside the chat. */
export function useChatLinks(projectPath: string): ReturnType<typeof useDocumentsInChat> {
  const { links, onApplyToDoc } = useDocumentsInChat(projectPath)
  return { links: { ...links, onWebPageOpened: browserOf(useWorkbench()).showWebTab }, onApplyToDoc }
}

import { OPEN_ELSEWHERE } from '../../../lib/chat/sharedTexts'
import { useChatState, useChats, useIsReadOnly } from '../../chat/model'
import { usePlace } from '../../frame'

const NONE: readonly string[] = []

/** The documents that the chat in view reads before each turn. A change that can't be kept rejects. */
export function useAttachedDocs(projectId: string) {
  const chats = useChats()
  const threadId = usePlace(place => place.threadId)
  const isReadOnly = useIsReadOnly(threadId)
  const paths = useChatState(({ contextByThread }) => contextByThread[threadId]?.attachedDocs ?? NONE)

  async function change(edit: (paths: readonly string[]) => string[]): Promise<void> {
    if (!threadId)
      return chats.persistThread(projectId, chats.newThread(projectId, { attachedDocs: edit([]) }))
    if (isReadOnly) throw new Error(OPEN_ELSEWHERE)
    if (!(await chats.loadThreadIntoWindow(projectId, threadId)))
      throw new Error('This chat could not be read.')
    chats.state.setState(({ contextByThread }) => {
      const context = contextByThread[threadId]
      const attachedDocs = edit(context?.attachedDocs ?? [])
      return { contextByThread: { ...contextByThread, [threadId]: { ...context, attachedDocs } } }
    })
    await chats.persistThread(projectId, threadId)
  }

  return {
    paths,
    attach: (added: string[]) => change(known => [...new Set([...known, ...added])]),
    remove: (path: string) => change(known => known.filter(other => other !== path)),
  }
}

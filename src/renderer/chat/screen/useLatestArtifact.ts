import { useMemo } from 'react'
import { latestThreadArtifact, type ThreadArtifact } from '../helpers'
import { useMessages } from '../model'

/** What the chat has brought forth last. It is news until the person writes again. */
export function useLatestArtifact(threadId: string): { artifact?: ThreadArtifact; isNews: boolean } {
  const messages = useMessages(threadId)
  return useMemo(() => {
    const artifact = latestThreadArtifact(messages)
    const placeOf = (isIt: (message: { id: string; role: string }) => boolean) =>
      messages?.findLastIndex(isIt) ?? -1
    const isNews = placeOf(({ id }) => id === artifact?.messageId) > placeOf(({ role }) => role === 'user')
    return { artifact, isNews }
  }, [messages])
}

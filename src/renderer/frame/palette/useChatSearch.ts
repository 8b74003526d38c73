import { useEffect, useState } from 'react'
import { messageOf } from '../../../lib/base/errors'
import type { ChatSearchMatch } from '../../../types'
import { useWorkbench } from '../workbench/useWorkbench'

/** Between two letters of a word nothing is looked for. */
const PAUSE_MS = 60

interface Found {
  query: string
  results: readonly ChatSearchMatch[]
  error?: string
}

/** What the saved chats say about the query. The last hits stay until the next are there. */
export function useChatSearch(typed: string): Omit<Found, 'query'> & { isSearching: boolean } {
  const { bridge, projects } = useWorkbench()
  const query = typed.trim()
  const isLongEnough = query.length >= 2
  const [found, setFound] = useState<Found>({ query: '', results: [] })

  // The chats are read while the person types. A failure shows in the search itself.
  useEffect(() => void bridge.searchChats({ warm: true }).catch(() => {}), [bridge])

  useEffect(() => {
    if (!isLongEnough) return setFound({ query, results: [] })
    let isWanted = true
    const timer = setTimeout(async () => {
      const { results, error } = await bridge
        .searchChats({ query, limit: 20 })
        .catch(error => ({ results: [], error: messageOf(error) }))
      if (isWanted) setFound({ query, results, error })
    }, PAUSE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [bridge, query, isLongEnough])

  // Chats of projects that this person doesn't have are none of theirs.
  const results = found.results.filter(({ projectId }) => projects.find(projectId))
  return { results, error: found.error, isSearching: isLongEnough && found.query !== query }
}

import type { ChatSearchMatch } from '../../../types'
import './chatSearchResults.css'
import { useChatSearch } from '../../frame/palette/useChatSearch'
import { timeAgo } from '../../ui/timeAgo'

export interface ChatSearchResultsProps {
  query: string
  memberNameBySlug: ReadonlyMap<string, string>
  onOpen: (result: ChatSearchMatch) => void
}

export function ChatSearchResults({ query, memberNameBySlug, onOpen }: ChatSearchResultsProps) {
  const { results = [], isSearching } = useChatSearch(query)
  if (query.trim().length < 2) return null
  return (
    <section className="members-hits" aria-label="In your chats" aria-busy={isSearching}>
      <h3>In your chats</h3>
      {results.length === 0 && <p role="status">{isSearching ? 'Searching…' : 'No chats mention that.'}</p>}
      {results.map(result => {
        const { projectId, threadId, teamMember, title, role, updatedAt } = result
        const name = teamMember && (memberNameBySlug.get(teamMember) ?? teamMember)
        const speaker = { user: 'You', assistant: name || 'Reply', title: '' }[role]
        return (
          <button
            key={`${projectId}:${threadId}`}
            type="button"
            data-option=""
            onClick={() => onOpen(result)}
          >
            <strong>{name || title || 'Chat'}</strong>
            <time>{timeAgo(updatedAt)}</time>
            <small>
              {speaker && `${speaker}: `}
              <Snippet {...result} />
            </small>
          </button>
        )
      })}
    </section>
  )
}

const Snippet = ({ snippet, highlights }: ChatSearchMatch) => (
  <>
    {highlights.map(([start, end], index) => (
      <span key={start}>
        {snippet.slice(highlights[index - 1]?.[1] ?? 0, start)}
        <mark>{snippet.slice(start, end)}</mark>
      </span>
    ))}
    {snippet.slice(highlights.at(-1)?.[1] ?? 0)}
  </>
)

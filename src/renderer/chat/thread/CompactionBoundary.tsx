import { Button, Disclosure } from '../../ui'
import type { CompactionNotice } from '../compactionNotice'
import { MarkdownText } from '../markdown'
import type { EarlierMessages } from './useEarlierMessages'

interface CompactionBoundaryProps {
  notice: CompactionNotice
  earlier: EarlierMessages
}

/** Where a room begins whose older messages were moved out. */
export function CompactionBoundary({ notice, earlier }: CompactionBoundaryProps) {
  const { droppedTurns, compactedAtLabel, brief } = notice
  const turns = `${droppedTurns} earlier ${droppedTurns === 1 ? 'turn' : 'turns'}`
  const when = compactedAtLabel && ` on ${compactedAtLabel}`
  return (
    <div className="chat-compaction-boundary" data-compaction-boundary="true">
      {earlier.hasMore && (
        <Button
          size="small"
          data-load-earlier="true"
          disabled={earlier.isLoading}
          busyLabel="Loading…"
          busy={earlier.isLoading}
          onClick={earlier.loadMore}
        >
          Show earlier
        </Button>
      )}
      {brief ? (
        <Disclosure heading={`What this chat remembers of ${turns}`}>
          <MarkdownText text={brief} />
        </Disclosure>
      ) : (
        <p>
          {turns} moved out{when}.
        </p>
      )}
    </div>
  )
}

import { GalleryVerticalEnd, X } from 'lucide-react'
import { useEffect } from 'react'
import { failureLine } from '../../lib/feed/view/words/statusLines'
import { useWorkbench } from '../frame'
import { Button, EmptyState, ForScreenReaders, IconButton } from '../ui'
import { FeedHeader } from './header/FeedHeader'
import { FeedEnd, type FocusMember } from './list/FeedEnd'
import { FeedList } from './list/FeedList'
import { FeedOpeningNotice, FeedSkeleton } from './list/waiting'
import { pressFeedKey } from './model/keys'
import { useCards, useFeed, useView } from './sessionContext'
import { StartTeam } from './team/StartTeam'

interface FeedViewProps {
  title: string
  /** From whose room the person came. */
  focusMember?: FocusMember
  workingMembers: ReadonlySet<string>
}

/** One column of cards under a head that keeps its height, whatever arrives. */
export function FeedView({ title, focusMember, workingMembers }: FeedViewProps) {
  const { dialogs } = useWorkbench()
  const { client, reload } = useFeed()
  const filter = useView(state => state.filter)
  const status = useCards(({ lists }) => lists[filter].status)
  const failure = useCards(({ lists }) => lists[filter].failure)
  const isOpen = useCards(({ lists }) => Object.values(lists).some(list => list.status === 'ready'))
  useFeedKeys()

  const instead = failure?.noTeam ? (
    <StartTeam title={title} />
  ) : failure?.unavailable ? (
    <EmptyState
      icon={<GalleryVerticalEnd />}
      title="Element is not ready in this project"
      action={
        client.isLocal && (
          <>
            <Button look="primary" onClick={() => dialogs.openSettings('computer')}>
              Install it in Settings
            </Button>
            <Button onClick={reload}>Try again</Button>
          </>
        )
      }
    >
      {client.isLocal ? 'It needs the latest Nuvro CLI.' : 'It comes with a newer version of Nuvro.'}
    </EmptyState>
  ) : failure ? (
    <EmptyState
      isFailure
      title="Element could not be read"
      action={<Button onClick={reload}>Try again</Button>}
    >
      {failureLine(failure)}
    </EmptyState>
  ) : isOpen ? (
    <FeedSkeleton />
  ) : (
    <FeedOpeningNotice />
  )

  return (
    <section className="feed-view" aria-label={`Element: ${title}`}>
      {isOpen ? (
        <FeedHeader workingMembers={workingMembers} />
      ) : (
        <ForScreenReaders as="h1">Element</ForScreenReaders>
      )}
      <div className="feed-body">
        {status === 'ready' ? <FeedList key={filter} end={<FeedEnd focusMember={focusMember} />} /> : instead}
        <StatusLine stale={status === 'ready' && failure ? failureLine(failure) : null} />
      </div>
    </section>
  )
}

/** The line floats, to move no card. */
function StatusLine({ stale }: { stale: string | null }) {
  const { view, lists } = useFeed()
  const status = useView(state => state.status)
  return (
    <div className="feed-status" role="status">
      {status ? (
        <p>
          {status}
          <IconButton
            label="Close"
            icon={<X />}
            size="small"
            onClick={() => view.setState({ status: null })}
          />
        </p>
      ) : (
        stale && (
          <p>
            These cards may be out of date. {stale}
            <Button size="small" onClick={lists.refresh}>
              Try again
            </Button>
          </p>
        )
      )}
    </div>
  )
}

/** Keys that go to a text, a dialog, a menu or a panel beside the feed are not the feed's. */
const ELSEWHERE = 'input, textarea, select, [contenteditable], [role$="dialog"], [role="menu"], .frame-panel'

function useFeedKeys(): void {
  const session = useFeed()
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      const { key, target, repeat } = event
      if (event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return
      if (!(target instanceof Element) || target.closest(ELSEWHERE)) return
      const isCovered =
        !document.querySelector('.feed-view')?.checkVisibility() ||
        document.querySelector('[aria-modal="true"]')
      // A key that is held down would decide card after card.
      if (isCovered || (repeat && key !== 'j' && key !== 'k')) return
      if (pressFeedKey(session, key, target.matches('[data-card-id]'))) event.preventDefault()
    }
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [session])
}

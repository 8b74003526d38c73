import { Check, Copy, ExternalLink } from 'lucide-react'
import { type PropsWithChildren, useEffect } from 'react'
import { useStore } from 'zustand'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { DocStats } from '../../../types'
import { Button, IconButton } from '../../ui'
import { returnFocus } from '../../ui/returnFocus'
import { onTheDay } from '../onTheDay'
import type { Publication } from './publication'
import './publish.css'

interface PublishControlsProps {
  publication: Publication
  message?: string
  onOpenLink: (url: string) => unknown
}

export function PublishControls({ publication, message, onOpenLink }: PublishControlsProps) {
  const { published, requireAuth, working, copied, serverNewer, question, stats } = useStore(
    publication.state,
  )
  // An answered question goes with the button that had the focus.
  useEffect(() => question && returnFocus, [question])
  const publishFor = async (requiresSignIn: boolean) => {
    await publication.setRequireAuth(requiresSignIn)
    await publication.publish()
  }
  const audience = requireAuth ? 'private · sign-in required' : 'public'
  return (
    <>
      <header>
        <strong data-live={published && ''}>{published ? 'Live' : 'Not published'}</strong>
        {published && <span>{audience}</span>}
      </header>
      {published ? (
        <div className="docs-publish-link">
          <button type="button" title="Copy link" onClick={publication.copyLink}>
            <span>{copied ? 'copied' : published.url}</span>
            {copied ? <Check /> : <Copy />}
          </button>
          <IconButton
            label="Open the page"
            icon={<ExternalLink />}
            onClick={() => onOpenLink(published.url)}
          />
        </div>
      ) : (
        <p>
          Put this document on the web as it looks now. Its link stays the same when you publish it again.
        </p>
      )}
      <label>
        <input
          type="checkbox"
          checked={requireAuth ?? false}
          onChange={({ target }) => publication.setRequireAuth(target.checked)}
        />
        Viewers must sign in
      </label>
      {serverNewer && !question && (
        <Button busy={working === 'pull'} busyLabel="pulling…" onClick={publication.pull}>
          Pull newer web copy
        </Button>
      )}
      {stats && (
        <Stats {...stats}>
          {published?.analyticsUrl && (
            <Button size="small" icon={<ExternalLink />} onClick={() => onOpenLink(published.analyticsUrl)}>
              Analytics
            </Button>
          )}
        </Stats>
      )}
      <footer>
        {published && (
          <>
            <Button
              look="quiet"
              aria-expanded={Boolean(stats)}
              busy={working === 'stats'}
              onClick={publication.toggleStats}
            >
              Stats
            </Button>
            <Button look="quiet" busy={working === 'update'} onClick={publication.unpublish}>
              Unpublish
            </Button>
          </>
        )}
        <Button
          look={serverNewer || question ? 'plain' : 'primary'}
          busy={working === 'publish'}
          busyLabel={published ? 'republishing…' : 'publishing…'}
          onClick={() => publication.publish()}
        >
          {published ? 'Republish' : 'Publish'}
        </Button>
      </footer>
      {/* Below the button that asked, so that a second press there doesn't answer it. */}
      {question?.status === 'changed_elsewhere' && (
        <section className="docs-publish-question" role="alert">
          <p>
            It was changed on the web{onTheDay(question.changedAt)}. Pull it first, or replace it: the
            replaced text then stays in this document’s version history.
          </p>
          <Button
            look="danger"
            busy={working === 'publish'}
            onClick={() => publication.publish({ replaces: question.unseen })}
          >
            Replace
          </Button>
          <Button look="primary" busy={working === 'pull'} busyLabel="pulling…" onClick={publication.pull}>
            Pull newer web copy
          </Button>
        </section>
      )}
      {question?.status === 'in_doubt' && (
        <section className="docs-publish-question" role="alert">
          <p>There is a page on the web that may belong to another document. Is it the page of this one?</p>
          <Button busy={working === 'publish'} onClick={() => publication.publish({ isItsPage: false })}>
            No, make a new page
          </Button>
          <Button busy={working === 'publish'} onClick={() => publication.publish({ isItsPage: true })}>
            Yes, update it
          </Button>
        </section>
      )}
      {question?.status === 'readers_unknown' && (
        <section className="docs-publish-question" role="alert">
          <p>This document was published on another computer. Who may open its page?</p>
          <Button busy={working === 'publish'} onClick={() => publishFor(false)}>
            Everybody
          </Button>
          <Button busy={working === 'publish'} onClick={() => publishFor(true)}>
            Only viewers who sign in
          </Button>
        </section>
      )}
      {message && <p>{message}</p>}
    </>
  )
}

function Stats({ views, uniqueVisitors, signedInCount, viewers, children }: PropsWithChildren<DocStats>) {
  return (
    <section className="docs-publish-stats" aria-label="Stats">
      <dl>
        {Object.entries({ Views: views, Visitors: uniqueVisitors, 'Signed in': signedInCount }).map(
          ([name, count]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{count.toLocaleString()}</dd>
            </div>
          ),
        )}
      </dl>
      <ul>
        {viewers.map(({ email, viewCount }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a visitor who isn't signed in has nothing else to go by
          <li key={index}>
            <span>{email ?? 'Anonymous'}</span>
            {viewCount !== null && pluralize(viewCount, 'view')}
          </li>
        ))}
      </ul>
      {children}
    </section>
  )
}

import { Archive, Mail, MailOpen, Paperclip, Reply, Trash2, X } from 'lucide-react'
import { useStore } from 'zustand'
import type { InboxMessage, InboxMessageDetail } from '../../../types'
import { sizeText } from '../../cloudFolders/texts'
import { Button, IconButton } from '../../ui'
import { plainErrorText } from '../../ui/plainErrorText'
import { InboxReplyBox } from './InboxReplyBox'
import type { Inbox } from './inbox'
import { formatSentAt } from './inboxTexts'
import { useListAfterwards } from './useListAfterwards'

export function ReadingPane({ inbox, message }: { inbox: Inbox; message: InboxMessage }) {
  const { id, subject, fromName, fromEmail, date } = message
  const detail = useStore(inbox.state, state => state.details.get(id))
  const draft = useStore(inbox.state, state => state.replies.get(id))
  const to = detail?.to || message.to
  useListAfterwards()
  return (
    <article className="integrations-inbox-pane" aria-label={subject} data-item={id}>
      <div role="toolbar" aria-label="Message">
        <IconButton
          label="Archive"
          shortcut="E"
          icon={<Archive />}
          onClick={() => inbox.putAway(id, 'archive')}
        />
        <IconButton
          label="Delete"
          shortcut="#"
          icon={<Trash2 />}
          onClick={() => inbox.putAway(id, 'trash')}
        />
        <IconButton label="Mark as read" icon={<MailOpen />} onClick={() => inbox.mark(id, 'read')} />
        <IconButton label="Mark as unread" icon={<Mail />} onClick={() => inbox.mark(id, 'unread')} />
        <IconButton label="Close" shortcut="Esc" icon={<X />} onClick={inbox.closeMessage} />
      </div>
      <div key={id} className="integrations-inbox-sheet">
        <h2>{subject}</h2>
        <div className="integrations-inbox-sender">
          <i aria-hidden="true">{[...fromName][0]}</i>
          <p>
            <strong>{fromName}</strong> {fromEmail !== fromName && fromEmail}
            {to && <small>To {to}</small>}
            {detail?.cc && <small>Cc {detail.cc}</small>}
          </p>
          <time>{formatSentAt(date)}</time>
        </div>
        <Body message={message} detail={detail} onRetry={() => inbox.loadDetail(id)} />
        {draft ? (
          <InboxReplyBox inbox={inbox} message={message} draft={draft} offersReplyAll={Boolean(detail?.cc)} />
        ) : (
          <Button icon={<Reply />} onClick={() => inbox.startReply(id)}>
            Reply
          </Button>
        )}
      </div>
    </article>
  )
}

/** Shows the message's first words until the whole text has loaded. */
function Body({
  message,
  detail,
  onRetry,
}: {
  message: InboxMessage
  detail?: InboxMessageDetail
  onRetry: () => void
}) {
  if (!detail?.ok)
    return (
      <>
        <div className="integrations-inbox-text" aria-busy={!detail} data-preview="">
          {message.snippet}…
        </div>
        {detail && (
          <p className="integrations-inbox-failure" role="alert">
            {plainErrorText(detail.error, 'Could not load the full message.')}
            <Button size="small" onClick={onRetry}>
              Try again
            </Button>
          </p>
        )}
      </>
    )
  const { body, attachments = [] } = detail
  return (
    <>
      <div className="integrations-inbox-text" data-inbox-detail-body="">
        {body || 'This message has no text.'}
      </div>
      {attachments.length > 0 && (
        <ul aria-label="Attachments">
          {attachments.map(({ filename, size }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: names repeat, and the list never changes
            <li key={index}>
              <Paperclip /> {filename} <small>{sizeText(size)}</small>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

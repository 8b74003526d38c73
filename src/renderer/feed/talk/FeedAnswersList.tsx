import { useState } from 'react'
import { askableMembers, nameOf } from '../../../lib/feed/view/conversation'
import type { FeedCard } from '../../../lib/feed/view/records'
import { TextButton, Words } from '../parts'
import { useFeed, useTalk } from '../sessionContext'
import { Badge, CommentSequel, FeedWorkRow, LiveWords } from './commentParts'
import { FeedReplyForm } from './FeedReplyForm'

/** The newest comments under a card whose talk is closed. */
export function FeedAnswersList({ card }: { card: FeedCard }) {
  const { openTalk, comments, talks, team, view } = useFeed()
  const [isReplying, setIsReplying] = useState(false)
  const inlineAsk = useTalk(card.id, ({ live }) => live)
  const { replies, replyCount } = card
  const orphans = card.work.filter(({ replyId }) => !replies.some(({ id }) => id === replyId))
  if (replies.length + orphans.length === 0 && !inlineAsk) return null

  /** Without a host, the member who spoke last answers. */
  async function reply(text: string): Promise<boolean> {
    if (!(await comments.comment(card, text))) return false
    const { askAny, discuss } = view.getState().abilities
    const awake = askableMembers(card, team.state.getState().members, askAny && !discuss, true)
    const last = replies.findLast(({ author }) => author.type === 'agent')?.author.name.toLowerCase()
    const member = awake.find(({ name }) => name.toLowerCase() === last) ?? awake[0]
    if (member) void talks.ask(card, member)
    return true
  }

  return (
    <ul className="feed-answers" aria-label="Answers">
      {replyCount > replies.length && (
        <li>
          <TextButton onClick={() => openTalk(card.id)}>{replyCount - replies.length} earlier</TextButton>
        </li>
      )}
      {replies.map(({ id, author, kind, text, source, poweredBy }) => (
        <li key={id}>
          <strong title={poweredBy ?? undefined}>{nameOf(author)}</strong> <Badge word={kind} />{' '}
          <span className="feed-said">
            <Words text={text} />
          </span>{' '}
          <Badge word={source} /> <CommentSequel card={card} replyId={id} who={author} kind={kind} />
        </li>
      ))}
      {orphans.map(work => (
        <li key={work.id}>
          <FeedWorkRow card={card} work={work} />
        </li>
      ))}
      {inlineAsk && (
        <li data-ask={inlineAsk.state}>
          <strong>{inlineAsk.name}</strong> <LiveWords live={inlineAsk} />
        </li>
      )}
      {card.social && replies.length > 0 && (
        <li>
          {isReplying ? (
            <FeedReplyForm
              cardId={card.id}
              label="Write a reply"
              onReply={reply}
              onClose={() => setIsReplying(false)}
            />
          ) : (
            <TextButton onClick={() => setIsReplying(true)}>Reply</TextButton>
          )}
        </li>
      )}
    </ul>
  )
}

import { useEffect, useRef, useState } from 'react'
import {
  type ConversationRow,
  conversationRows,
  joinReplies,
  memberRoleLine,
  nameOf,
} from '../../../lib/feed/view/conversation'
import type { FeedAuthor, FeedCard, FeedNote, FeedReply } from '../../../lib/feed/view/records'
import { Button } from '../../ui'
import { isAnswering } from '../model/talks'
import { Age, Dots, Face, Problem, TextButton, Words } from '../parts'
import { useFeed, useMembers, useTalk, useView } from '../sessionContext'
import { Badge, CommentSequel, LiveWords } from './commentParts'
import { TalkComposer } from './TalkComposer'

/** A card's conversation, and the field to go on. */
export function FeedTalkPanel({ card }: { card: FeedCard }) {
  const { talks, openTalk } = useFeed()
  const { id } = card
  const talk = useTalk(id, all => all)
  const { messages, unsaved, live, learned } = talk
  const changeTick = useView(state => state.changeTick)
  const replies = useAllReplies(card)
  const panel = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again whenever the source has changed
  useEffect(() => void talks.loadMessages(id), [talks, id, changeTick])

  const rows = conversationRows(messages, replies, unsaved)
  const choices =
    isAnswering(talk) || unsaved.length > 0
      ? []
      : talk.choices.length > 0
        ? talk.choices
        : (messages.at(-1)?.choices ?? [])

  function close(): void {
    panel.current?.closest<HTMLElement>('[data-card-id]')?.focus({ preventScroll: true })
    openTalk(null)
  }

  return (
    <section
      ref={panel}
      className="feed-talk"
      aria-label="Talk"
      onKeyDown={event => {
        if (event.key !== 'Escape' || event.defaultPrevented) return
        event.preventDefault()
        close()
      }}
    >
      <ol>
        {rows.map(row => (
          <TalkRow key={row.key} card={card} row={row} learned={learned[row.key]} />
        ))}
        {live && (
          <li className="feed-talk-row" data-state="asking" data-ask={live.state}>
            <Speaker who={{ id: '', name: live.name, type: 'agent' }} />
            <LiveWords live={live} />
          </li>
        )}
      </ol>
      {learned[''] && <Learned cardId={id} note={learned['']} />}
      {card.replyPending && !live && (
        <p className="feed-note">
          <Dots /> An answer is on its way.
        </p>
      )}
      {choices.length > 0 && (
        <div className="feed-choices">
          {choices.map(choice => (
            <Button
              key={choice.id}
              size="small"
              onClick={() => talks.send(card, { text: choice.label, choose: choice.id })}
            >
              {choice.label}
            </Button>
          ))}
        </div>
      )}
      <Problem>{talk.error}</Problem>
      <TalkComposer card={card} isBusy={isAnswering(talk)} />
    </section>
  )
}

function TalkRow({ card, row, learned }: { card: FeedCard; row: ConversationRow; learned?: FeedNote }) {
  const { talks } = useFeed()
  const { key, who, state, kind } = row
  return (
    <li className="feed-talk-row" data-who={who.type === 'user' ? 'person' : 'member'} data-state={state}>
      <Speaker who={who} kind={kind} at={row.at} />
      <div>
        <span className="feed-said">
          <Words text={row.text} />
        </span>{' '}
        <Badge word={row.source} />{' '}
        {key.startsWith('r:') && <CommentSequel card={card} replyId={key.slice(2)} who={who} kind={kind} />}
        {state === 'failed' && (
          <Problem>
            Not saved <TextButton onClick={() => talks.retry(card, key)}>Retry</TextButton>
          </Problem>
        )}
        {learned && <Learned cardId={card.id} note={learned} />}
      </div>
    </li>
  )
}

function Speaker({
  who,
  kind,
  at = '',
}: { who: FeedAuthor } & Partial<Pick<ConversationRow, 'kind' | 'at'>>) {
  const role = memberRoleLine(who, useMembers())
  return (
    <>
      <Face who={who} size={24} />
      <header className="feed-byline">
        <strong>{nameOf(who)}</strong>
        {role && <span>{role}</span>}
        <Badge word={kind} />
        <Age at={at} />
      </header>
    </>
  )
}

function Learned({ cardId, note }: { cardId: string; note: FeedNote }) {
  const { talks } = useFeed()
  return (
    <p className="feed-note" data-learned={note.id}>
      The team will remember: {note.line}{' '}
      <TextButton onClick={() => talks.forget(cardId, note.id)}>Undo</TextButton>
    </p>
  )
}

/** A card carries only its newest comments. They are shown until all have been read. */
function useAllReplies({ id, replies, replyCount }: FeedCard): FeedReply[] {
  const { client } = useFeed()
  const [earlier, setEarlier] = useState<FeedReply[]>([])
  const all = joinReplies(earlier, replies)
  const isWhole = all.length >= replyCount
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new comment is a reason to ask again
  useEffect(() => {
    if (!isWhole) void client.replies(id).then(result => result.ok && setEarlier(result.data.replies))
  }, [client, id, isWhole, replyCount])
  return all
}

import { X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { type AskableMember, askableMembers } from '../../../lib/feed/view/conversation'
import { type FeedCard, MESSAGE_MAX } from '../../../lib/feed/view/records'
import { usePlace } from '../../frame'
import { useKeptText } from '../../keptTexts'
import { Button } from '../../ui'
import { useFeed, useMembers, useView } from '../sessionContext'

/** The word that is being typed, if it begins with "@". */
const MENTION = /(?<=^|\s)@([\p{L}\d_.-]*)$/u

/** "@" chooses one member to ask. While an answer is written the person can type, and sends once it has ended. */
export function TalkComposer({ card, isBusy }: { card: FeedCard; isBusy: boolean }) {
  const { talks, client, live } = useFeed()
  const { askAny, replyMax } = useView(state => state.abilities)
  const askable = askableMembers(card, useMembers(), askAny && client.isLocal, card.social)
  const projectId = usePlace(place => place.projectId)
  const [text, setText] = useKeptText(`feed-talk:${projectId}:${card.id}`)
  const [member, setMember] = useState<AskableMember>()
  const [highlight, setHighlight] = useState(0)
  /** Where the mention begins whose menu the person has closed. */
  const [closedAt, setClosedAt] = useState(-1)
  const field = useRef<HTMLTextAreaElement>(null)
  const menuId = useId()
  const talksOpened = useView(state => state.talksOpened)
  // biome-ignore lint/correctness/useExhaustiveDependencies: at every opening
  useEffect(() => {
    // Not when the row just scrolls into view.
    if (live.wantsTalkFocus) field.current?.focus()
    live.wantsTalkFocus = false
    field.current?.setSelectionRange(MESSAGE_MAX, MESSAGE_MAX)
  }, [live, talksOpened])

  const mention = MENTION.exec(text)
  const typed = mention?.[1]?.toLowerCase() ?? ''
  const suggestions =
    mention && mention.index !== closedAt
      ? askable.filter(({ slug, name }) => slug.startsWith(typed) || name.toLowerCase().startsWith(typed))
      : []
  const isMessage = !member && talks.goesToAuthor(card)
  const longest = isMessage ? MESSAGE_MAX : replyMax
  const words = text.trim()
  const canSend = !isBusy && words.length <= longest && (words !== '' || member !== undefined)
  const label = member
    ? `Ask ${capitalizeLabel(member.name)}`
    : isMessage
      ? `Talk to ${card.author.type === 'agent' ? card.author.name : 'the team'}`
      : 'Write a comment'

  function write(next: string): void {
    setText(next)
    setHighlight(0)
    if (!MENTION.test(next)) setClosedAt(-1)
  }

  function pick(chosen: AskableMember): void {
    setMember(chosen)
    write(text.replace(MENTION, ''))
  }

  function send(): void {
    if (!canSend) return
    void (member && !words ? talks.ask(card, member) : talks.send(card, { text: words, member }))
    write('')
    setMember(undefined)
    field.current?.focus()
  }

  function actionOf({ key, shiftKey }: KeyboardEvent): (() => void) | undefined {
    const { length } = suggestions
    if (length === 0) return key === 'Enter' && !shiftKey ? send : undefined
    if (key === 'ArrowDown' || key === 'ArrowUp')
      return () => setHighlight((highlight + (key === 'ArrowDown' ? 1 : length - 1)) % length)
    if (key === 'Enter' || key === 'Tab') return () => pick(suggestions[highlight] ?? suggestions[0]!)
    return key === 'Escape' ? () => setClosedAt(mention!.index) : undefined
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Backspace' && !text) setMember(undefined)
    const action = actionOf(event)
    if (action) event.preventDefault()
    action?.()
  }

  return (
    <div className="feed-field">
      {suggestions.length > 0 && (
        <div
          id={menuId}
          className="feed-suggestions"
          role="listbox"
          aria-label="Teammates"
          onMouseDown={event => event.preventDefault()}
        >
          {suggestions.map((suggested, at) => (
            <button
              key={suggested.slug}
              id={`${menuId}-${at}`}
              type="button"
              role="option"
              tabIndex={-1}
              aria-selected={at === highlight}
              onClick={() => pick(suggested)}
            >
              <strong>{capitalizeLabel(suggested.name)}</strong> {suggested.role}
            </button>
          ))}
        </div>
      )}
      {member && (
        <Button
          size="small"
          icon={<X />}
          aria-label={`Do not ask ${member.name}`}
          onClick={() => setMember(undefined)}
        >
          {capitalizeLabel(member.name)}
        </Button>
      )}
      <textarea
        ref={field}
        rows={1}
        value={text}
        maxLength={longest}
        placeholder={askable.length > 0 && !member ? `${label}, or ask a teammate with @` : label}
        aria-label={label}
        aria-invalid={words.length > longest || undefined}
        aria-controls={suggestions.length > 0 ? menuId : undefined}
        aria-activedescendant={suggestions.length > 0 ? `${menuId}-${highlight}` : undefined}
        onChange={event => write(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {words.length > longest * 0.9 && <small>{longest - words.length}</small>}
      {isBusy ? (
        <Button size="small" onClick={() => talks.stop(card.id)}>
          Stop
        </Button>
      ) : (
        <Button look="primary" size="small" disabled={!canSend} onClick={send}>
          Send
        </Button>
      )}
    </div>
  )
}

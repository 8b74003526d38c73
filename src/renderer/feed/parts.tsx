/** Small pieces that several parts of the feed draw. */
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { capitalizeLabel } from '../../lib/base/text/capitalizeLabel'
import { nameOf, toMemberSlug } from '../../lib/feed/view/conversation'
import type { FeedAuthor } from '../../lib/feed/view/records'
import { relativeAge } from '../../lib/feed/view/words/statusLines'
import { hashKey } from '../../lib/teamHub/model/shared/text'
import { LavaOrbGraphic } from '../orb/LavaOrbGraphic'
import { useFeed, useView } from './sessionContext'

export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches

/** The same teammate has the same colour everywhere. */
export function Face({
  who,
  size,
}: {
  who: Pick<FeedAuthor, 'name' | 'type'> & { id?: string }
  size: number
}) {
  const hue = (Number.parseInt(hashKey(toMemberSlug(who.id || who.name)), 36) * 137) % 360
  return (
    <span
      className="feed-face"
      data-type={who.type}
      style={{ '--size': `${size}px`, '--hue': hue } as CSSProperties}
      aria-hidden
    >
      {capitalizeLabel([...nameOf(who)][0] ?? '')}
    </span>
  )
}

export function Age({ at }: { at: string }) {
  const age = useView(({ now }) => relativeAge(at, now))
  return (
    age && (
      <time dateTime={at} title={new Date(at).toLocaleString()}>
        {age}
      </time>
    )
  )
}

/** With a label a status, otherwise decoration. */
export const Dots = ({ label }: { label?: string }) => (
  <span
    className="feed-dots"
    {...(label ? { role: 'status', 'aria-label': label } : { 'aria-hidden': true })}
  >
    <i />
    <i />
    <i />
  </span>
)

export const TextButton = (props: ComponentProps<'button'>) => (
  <button type="button" className="feed-text-button" {...props} />
)

export const Problem = ({ children }: { children: ReactNode }) =>
  children ? (
    <p className="feed-problem" role="alert">
      {children}
    </p>
  ) : null

/** Plain text whose web addresses can be pressed. */
export function Words({ text }: { text: string }) {
  const { openLink } = useFeed()
  return text.split(/(https?:\/\/[^\s<>]*[^\s<>.,;:!?)'"])/).map((piece, at) =>
    at % 2 === 0 ? (
      piece
    ) : (
      <a
        // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
        key={at}
        href={piece}
        onClick={event => {
          event.preventDefault()
          openLink(piece)
        }}
      >
        {piece}
      </a>
    ),
  )
}

export function FeedOrb({ resting, size = 48 }: { resting?: boolean; size?: number }) {
  return (
    <span className="feed-orb" data-orb={resting ? 'resting' : 'thinking'} aria-hidden>
      <LavaOrbGraphic
        style={{ position: 'relative', inset: 'auto', width: size, height: size, boxShadow: 'none' }}
      />
      {!resting && <span className="nuvro-pixel-grid">{PIXELS}</span>}
    </span>
  )
}

const PIXELS = [0, 1, 2, 3, 4, 5, 6, 7, 8].map(cell => (
  <i key={cell} style={{ '--cell': cell } as CSSProperties} />
))

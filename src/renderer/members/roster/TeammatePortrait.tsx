import { useId } from 'react'
import { HOME_PLAYER } from '../../chat/desks/deskThreads'
import { HomePlayerAvatar } from '../homePlayer/HomePlayerAvatar'
import { portraitOf, portraitTiming } from './portraits'
import type { TeammatePresence } from './presence'
import './teammatePortrait.css'

export interface TeammatePortraitProps {
  slug: string
  size?: number
  presence?: TeammatePresence['kind']
}

/** It moves only while the teammate is awake or at work. */
export function TeammatePortrait({ slug, size = 36, presence }: TeammatePortraitProps) {
  const id = useId()
  if (slug === HOME_PLAYER) return <HomePlayerAvatar size={size < 36 ? 'card' : 'md'} />
  const { highlight, base, fill, dx, dy, strokes } = portraitOf(slug)
  const motion = presence === 'working' || presence === 'awake' ? presence : undefined
  return (
    <svg
      className="members-portrait"
      viewBox="0 0 40 40"
      style={{ width: size, height: size }}
      aria-hidden="true"
      data-orb-motion={motion}
    >
      <radialGradient id={`${id}glow`} cx={`${50 + 26 * dx}%`} cy={`${50 + 26 * dy}%`}>
        <stop stopColor={base} stopOpacity="0.5" />
        <stop offset="65%" stopColor={base} stopOpacity="0" />
      </radialGradient>
      <circle cx="20" cy="20" r="16.9" fill={fill} stroke={base} strokeWidth="0.6" />
      <circle cx="20" cy="20" r="16.8" fill={`url(#${id}glow)`} />
      <g fill="none" strokeLinecap="round" opacity={motion ? 0.47 : 1}>
        <path d={strokes[0]} stroke={base} strokeWidth="0.72" opacity="0.7" />
        <path d={strokes[1]} stroke={highlight} strokeWidth="1.02" opacity="0.6" />
        <path d={strokes[2]} stroke={highlight} strokeWidth="1.35" opacity="0.96" />
      </g>
      {motion && (
        <>
          <radialGradient id={`${id}wave`}>
            <stop stopColor={highlight} />
            <stop offset="100%" stopColor={base} stopOpacity="0" />
          </radialGradient>
          <mask id={`${id}mask`}>
            <path d="M20 7a13 13 0 1 0 .01 0Z" fill="none" stroke="white" strokeWidth="4" />
          </mask>
          <g mask={`url(#${id}mask)`}>
            <g className="members-portrait-wave" style={portraitTiming(slug, motion)}>
              <ellipse
                cx="20"
                cy="11"
                rx="14.5"
                ry="9.7"
                transform="rotate(13 20 11)"
                fill={`url(#${id}wave)`}
              />
            </g>
          </g>
        </>
      )}
    </svg>
  )
}

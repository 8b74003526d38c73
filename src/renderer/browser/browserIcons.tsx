/** Small marks in the browser's tab rows and address bar. The words beside them say the same. */
import { Check, Copy, Globe, type LucideIcon, RotateCw, Star, Volume2, VolumeX } from 'lucide-react'
import type { CSSProperties } from 'react'
import { Spinner } from '../ui'

export const RefreshIcon = ({ spinning }: { spinning?: boolean }) => glyph(spinning ? Spinner : RotateCw, 14)
export const CopyIcon = ({ copied }: { copied?: boolean }) => glyph(copied ? Check : Copy, 13)
export const GlobeIcon = () => glyph(Globe, 12)
export const LargeGlobeIcon = () => glyph(Globe, 30)
export const SpeakerIcon = ({ muted }: { muted?: boolean }) => glyph(muted ? VolumeX : Volume2, 11)
export const StarIcon = ({ filled }: { filled?: boolean }) => glyph(Star, 14, filled)

const glyph = (Icon: LucideIcon | typeof Spinner, size: number, isFilled = false) => (
  <span aria-hidden style={{ display: 'contents', '--icon': `${size}px` } as CSSProperties}>
    <Icon {...(isFilled && { fill: 'currentColor' })} />
  </span>
)

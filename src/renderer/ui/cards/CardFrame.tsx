import type { ComponentProps } from 'react'
import { Card } from '../Card'
import './cards.css'

export interface FrameProps {
  /** At most 360 or 620 pixels, or all there is; otherwise 480. */
  width?: 'narrow' | 'standard' | 'wide'
  /** Less space, no frame at all, or less space and smaller type. */
  density?: 'compact' | 'quiet' | 'dense'
  className?: string
}

/** What every card of the kit lies in. */
export const CardFrame = ({
  width,
  density,
  className = '',
  ...rest
}: FrameProps & Omit<ComponentProps<'section'>, keyof FrameProps>) => (
  <Card {...rest} className={`ui-kit-card ${className}`} data-width={width} data-density={density} />
)

import { Component, type ReactNode } from 'react'
import { PlainText } from '../markdown'

interface CardFallbackBoundaryProps {
  /** What the card was about to say. */
  text: string
  children: ReactNode
}

/** A card that can't be drawn takes nothing else with it, and what it had to say is still there. */
export class CardFallbackBoundary extends Component<CardFallbackBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }
  static getDerivedStateFromError = () => ({ hasFailed: true })

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <div data-card-fallback="true">
        <PlainText>{this.props.text}</PlainText>
      </div>
    )
  }
}

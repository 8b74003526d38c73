import { Component, type ReactNode } from 'react'
import { PlainText } from '../markdown'

interface CardFallbackBoundaryProps {
  /** What the card was about to say. */
  text: string
  children: ReactNode
}

/** A card that fails to render shows its text, and doesn't take the chat down with it. */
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

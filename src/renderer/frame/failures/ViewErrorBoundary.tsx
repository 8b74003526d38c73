import { CircleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import type { ViewName } from '../../../lib/windows/viewNames'
import { Button, EmptyState, ViewLoadError } from '../../ui'
import { reportViewError } from './reportViewError'

interface ViewErrorBoundaryProps {
  view: ViewName
  /** What the view shows, such as a chat. */
  subject?: string
  children: ReactNode
}

/** Keeps the failure of one view to that view. Another view, or the same one with another subject, begins afresh. */
export const ViewErrorBoundary = (props: ViewErrorBoundaryProps) => <Boundary key={props.view} {...props} />

class Boundary extends Component<ViewErrorBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }
  static getDerivedStateFromError = () => ({ hasFailed: true })

  override componentDidCatch(error: unknown) {
    reportViewError(this.props.view, error instanceof ViewLoadError ? 'load' : 'render')
  }

  override componentDidUpdate(before: ViewErrorBoundaryProps, { hasFailed }: { hasFailed: boolean }) {
    if (hasFailed && before.subject !== this.props.subject) this.tryAgain()
  }

  tryAgain = () => this.setState({ hasFailed: false })

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <EmptyState
        isFailure
        icon={<CircleAlert />}
        title="This view stopped. Try again."
        action={<Button onClick={this.tryAgain}>Try again</Button>}
      />
    )
  }
}

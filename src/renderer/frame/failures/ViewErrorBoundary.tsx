import { CircleAlert } from 'lucide-react'
import { Component, Fragment, type ReactNode } from 'react'
import type { ViewName } from '../../../lib/windows/viewNames'
import { Button, EmptyState } from '../../ui'
import { forgetFailedLoads, ViewLoadError } from './lazyView'
import { reportViewError } from './reportViewError'

interface ViewErrorBoundaryProps {
  view: ViewName
  children: ReactNode
}

/** Keeps the failure of one view to that view. Another view, or the same one later, begins afresh. */
export const ViewErrorBoundary = (props: ViewErrorBoundaryProps) => <Boundary key={props.view} {...props} />

class Boundary extends Component<ViewErrorBoundaryProps, { hasFailed: boolean; attempt: number }> {
  constructor(props: ViewErrorBoundaryProps) {
    super(props)
    forgetFailedLoads()
    this.state = { hasFailed: false, attempt: 0 }
  }

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override componentDidCatch(error: unknown) {
    reportViewError(this.props.view, error instanceof ViewLoadError ? 'load' : 'render')
  }

  tryAgain = () => {
    forgetFailedLoads()
    this.setState(({ attempt }) => ({ hasFailed: false, attempt: attempt + 1 }))
  }

  override render() {
    if (!this.state.hasFailed) return <Fragment key={this.state.attempt}>{this.props.children}</Fragment>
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

import { CircleAlert } from 'lucide-react'
import { Component, type PropsWithChildren } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { Button, EmptyState } from '../../ui'

type PreviewGuardProps = PropsWithChildren<{ onRetry: () => void; onReturnToFiles: () => void }>

/** A file that can't be drawn mustn't take the browser with it: that would open on the same file again. */
export class PreviewGuard extends Component<PreviewGuardProps, { failure?: string }> {
  override state: { failure?: string } = {}

  static getDerivedStateFromError = (error: unknown) => ({
    failure: messageOf(error, 'Something went wrong previewing this document.'),
  })

  retry = () => {
    this.setState({ failure: undefined })
    this.props.onRetry()
  }

  override render() {
    const { failure } = this.state
    if (!failure) return this.props.children
    const ways = (
      <>
        <Button onClick={this.retry}>Retry preview</Button>
        <Button look="quiet" onClick={this.props.onReturnToFiles}>
          Back to Files
        </Button>
      </>
    )
    return <EmptyState isFailure icon={<CircleAlert />} title={failure} action={ways} />
  }
}

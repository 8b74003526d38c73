import { Component, type CSSProperties, type ErrorInfo, type ReactNode } from 'react'
import { messageOf } from '../../../lib/base/errors'

interface BootErrorBoundaryProps {
  children: ReactNode
}

/** Stands around the whole page: a start that fails shows why, instead of an empty window. */
export class BootErrorBoundary extends Component<
  BootErrorBoundaryProps,
  { error?: unknown; hasFailed: boolean }
> {
  override state = { hasFailed: false, error: undefined }

  static getDerivedStateFromError = (error: unknown) => ({ hasFailed: true, error })

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error(error, componentStack)
  }

  override render() {
    return this.state.hasFailed ? <StartupError error={this.state.error} /> : this.props.children
  }
}

const StartupError = ({ error }: { error: unknown }) => (
  <main role="alert" style={styles.screen}>
    <div style={styles.column}>
      <h1 style={styles.heading}>Nuvro hit a startup error</h1>
      <p style={styles.text}>
        The app caught the crash instead of showing a blank window. Quit and reopen Nuvro; if it repeats,
        update to the latest build.
      </p>
      <pre style={styles.message}>{messageOf(error)}</pre>
    </div>
  </main>
)

/** Fixed, and here: the theme or the style sheets may be what failed. */
const styles: Record<string, CSSProperties> = {
  screen: {
    boxSizing: 'border-box',
    position: 'fixed',
    inset: 0,
    display: 'grid',
    placeContent: 'center',
    padding: 24,
    overflow: 'auto',
    background: '#0b0b0d',
    color: '#eae3d9',
    font: '15px/1.6 system-ui, sans-serif',
  },
  column: { maxWidth: 560 },
  heading: { margin: 0, fontSize: 22, fontWeight: 600, lineHeight: 1.3 },
  text: { margin: '12px 0 16px', color: '#a39b92' },
  message: {
    maxHeight: 240,
    margin: 0,
    padding: 12,
    overflow: 'auto',
    border: '1px solid #3d332d',
    borderRadius: 8,
    font: '13px/1.5 ui-monospace, Menlo, monospace',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
  },
}

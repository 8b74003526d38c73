import { BootErrorBoundary } from './BootErrorBoundary'
import { ViewErrorBoundary } from './ViewErrorBoundary'

function Broken(): never {
  throw new Error('Cannot read properties of undefined (reading "threads")')
}

export const View = () => (
  <ViewErrorBoundary view="chat">
    <Broken />
  </ViewErrorBoundary>
)

export const Startup = () => (
  <div style={{ position: 'relative', height: 360, transform: 'translate(0)' }}>
    <BootErrorBoundary>
      <Broken />
    </BootErrorBoundary>
  </div>
)

import { Disclosure } from '../Disclosure'
import { CardFrame, type FrameProps } from './CardFrame'
import './thinkingTrace.css'
import { useOwnOr } from './useOwnOr'

export interface ThinkingTraceProps extends FrameProps {
  summary: string
  steps: string[]
  expanded?: boolean
  defaultExpanded?: boolean
  running?: boolean
  onExpandedChange?: (expanded: boolean) => void
}

export function ThinkingTrace({
  summary,
  steps,
  expanded,
  defaultExpanded = false,
  running = false,
  onExpandedChange,
  ...frame
}: ThinkingTraceProps) {
  const [isOpen, setIsOpen] = useOwnOr(expanded, defaultExpanded, onExpandedChange)
  return (
    <CardFrame {...frame}>
      <Disclosure
        open={isOpen}
        onOpenChange={setIsOpen}
        heading={<span className={running ? 'ui-kit-shimmer' : ''}>{summary}</span>}
      >
        <ol className="ui-kit-steps">
          {steps.map((step, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: steps are only ever added at the end
            <li key={at}>{step}</li>
          ))}
        </ol>
      </Disclosure>
    </CardFrame>
  )
}

import { CardFrame, type FrameProps } from './CardFrame'
import './streamingResponse.css'

export interface Source {
  id: string
  title: string
  href?: string
}

export interface StreamingResponseProps extends FrameProps {
  text: string
  sources?: Source[]
  /** Milliseconds from word to word. */
  cadence?: number
  onSourceSelect?: (source: Source) => void
}

export function StreamingResponse({
  text,
  sources = [],
  cadence = 45,
  onSourceSelect,
  ...frame
}: StreamingResponseProps) {
  const words = text.split(/\s+/).filter(Boolean)
  return (
    <CardFrame {...frame}>
      <div className="ui-kit-stream">
        {words.map((word, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a word is its place in the text
          <span key={at} style={{ animationDelay: `${at * cadence}ms` }}>
            {word}{' '}
          </span>
        ))}
      </div>
      {sources.length > 0 && (
        <div className="ui-kit-sources" style={{ animationDelay: `${words.length * cadence}ms` }}>
          {sources.map(source => (
            <a
              key={source.id}
              href={source.href ?? '#'}
              onClick={event => {
                if (!onSourceSelect) return
                event.preventDefault()
                onSourceSelect(source)
              }}
            >
              {source.title}
            </a>
          ))}
        </div>
      )}
    </CardFrame>
  )
}

import { type ReactNode, useEffect, useRef, useState } from 'react'
import { finiteNumber } from '../../../lib/base/json/fields'
import { Button } from '../../ui'
import { SandboxedHtml } from '../../ui/SandboxedHtml'

/** A page that is no more than this too wide isn't worth scaling. */
const SLACK = 8

const REPORT_SIZE = `<script>(() => {
  const report = () => {
    const { scrollWidth: width, scrollHeight: height } = document.documentElement
    parent.postMessage({ __filePreviewSize: true, width, height }, '*')
  }
  addEventListener('load', report)
  addEventListener('resize', report)
  report()
})()</script>`

export interface HtmlPreviewProps {
  fileName: string
  content: string
  sourceView: ReactNode
}

export function HtmlPreview({ fileName, content, sourceView }: HtmlPreviewProps) {
  const [showsSource, setShowsSource] = useState(false)
  const holder = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState(0)
  const [reported, setReported] = useState<{ width: number; height: number; content: string }>()

  useEffect(() => {
    const sizes = new ResizeObserver(([entry]) => setRoom(entry?.contentRect.width ?? 0))
    if (holder.current) sizes.observe(holder.current)
    return () => sizes.disconnect()
  }, [])

  useEffect(() => {
    function hear({ source, data }: MessageEvent): void {
      const frame = holder.current?.querySelector('iframe')
      if (source !== frame?.contentWindow || data?.__filePreviewSize !== true) return
      const [width, height] = [finiteNumber(data.width) ?? 0, finiteNumber(data.height) ?? 0]
      // A page that only fills its frame has no size of its own; one that is drawn at its size would grow for ever.
      const overflows = width > frame.offsetWidth + SLACK
      if (height > 0 && overflows)
        setReported(known => (known?.content === content ? known : { width, height, content }))
    }
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [content])

  const size =
    reported?.content === content && room > 0 && reported.width > room + SLACK ? reported : undefined
  const scale = size ? room / size.width : 1
  return (
    <div className="files-preview" ref={holder}>
      <div className="files-strip">
        <span>{fileName}</span>
        {size && !showsSource && `${size.width}×${size.height} · ${Math.round(scale * 100)}%`}
        <Button size="small" look="quiet" onClick={() => setShowsSource(!showsSource)}>
          {showsSource ? 'Preview' : 'View source'}
        </Button>
      </div>
      {showsSource ? (
        sourceView
      ) : (
        <div className="files-page" style={size && { height: Math.ceil(size.height * scale) }}>
          <div style={size && { width: size.width, height: size.height, scale: String(scale) }}>
            <SandboxedHtml html={content + REPORT_SIZE} title={`Preview of ${fileName}`} />
          </div>
        </div>
      )}
    </div>
  )
}

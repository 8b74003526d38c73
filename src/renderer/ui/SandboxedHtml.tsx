import { useLayoutEffect, useRef } from 'react'
import { createSandboxedFrame } from './sandboxedFrame'

/** A whole HTML document with its scripts, walled off. It is as high as `className` makes it. */
export function SandboxedHtml({
  html,
  title,
  className,
}: {
  html: string
  title: string
  className?: string
}) {
  const holder = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const frame = createSandboxedFrame(html, title)
    frame.style.height = '100%'
    holder.current!.replaceChildren(frame)
  }, [html, title])
  return <div ref={holder} className={className} />
}

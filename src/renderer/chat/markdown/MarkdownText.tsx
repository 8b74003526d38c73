import { useSyncExternalStore } from 'react'
import './plainText.css'

/** Loaded with the first chat: it is large, and a window starts without one. */
let Markdown: typeof import('./Markdown').default | undefined
let loading: Promise<void> | undefined
const waiting = new Set<() => void>()

export function loadMarkdown(): Promise<void> {
  loading ??= import('./Markdown').then(
    module => {
      Markdown = module.default
      for (const tell of waiting) tell()
    },
    () => {
      loading = undefined
    },
  )
  return loading
}

/** Until the renderer has come, the text is shown as it is. */
export function MarkdownText({ text }: { text: string }) {
  const Loaded = useSyncExternalStore(onLoaded, () => Markdown)
  return Loaded ? <Loaded text={text} /> : <PlainText>{text}</PlainText>
}

/** Text with its line breaks. */
export const PlainText = ({ children }: { children: string }) => (
  <div className="chat-plain-text">{children}</div>
)

function onLoaded(tell: () => void) {
  waiting.add(tell)
  void loadMarkdown()
  return () => waiting.delete(tell)
}

import { lazy, Suspense } from 'react'
import './plainText.css'

/** The renderer is large, and a window begins without a chat. Until it has come the text is shown as it is. */
export const loadMarkdown = () => import('./Markdown')
const Markdown = lazy(loadMarkdown)

export const MarkdownText = ({ text }: { text: string }) => (
  <Suspense fallback={<PlainText>{text}</PlainText>}>
    <Markdown text={text} />
  </Suspense>
)

/** Text with its line breaks. */
export const PlainText = ({ children }: { children: string }) => <div className="plain-text">{children}</div>

import { CopyButton } from './CopyButton'
import './codeBlock.css'
import { ColouredCode } from './highlight/ColouredCode'

interface CodeBlockProps {
  code: string
  /** As the text names it; empty where it names none. */
  language: string
}

export function CodeBlock({ code, language }: CodeBlockProps) {
  return (
    <figure className="chat-code-block">
      <figcaption>
        <span>{language}</span>
        <CopyButton label="Copy code" text={code} />
      </figcaption>
      <pre>
        <ColouredCode code={code} language={language} />
      </pre>
    </figure>
  )
}

import { useState } from 'react'
import { Disclosure } from '../../ui'
import { MarkdownText, PlainText } from '../markdown'
import './toolCards.css'

interface ExpandableAnswerProps {
  line: string
  response: string
}

/** A long answer behind one line. */
export function ExpandableAnswer({ line, response }: ExpandableAnswerProps) {
  const [wasOpened, setWasOpened] = useState(false)
  return (
    <Disclosure heading={line} onOpenChange={() => setWasOpened(true)}>
      <div className="chat-tool-answer">
        {wasOpened ? <MarkdownText text={response} /> : <PlainText>{response}</PlainText>}
      </div>
    </Disclosure>
  )
}

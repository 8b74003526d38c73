import { type PropsWithChildren, useMemo } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { ColouredCode } from '../../chat/markdown/highlight/ColouredCode'
import { editedText, shownText } from '../model/editedText'

interface CodeProps {
  value: string
  language: string
}

export const CodeView = (code: CodeProps) => (
  <NumberedLines {...code}>
    <pre>
      <ColouredCode code={code.value} language={code.language} />
    </pre>
  </NumberedLines>
)

export function CodeEditor({ onChange, ...code }: CodeProps & { onChange: (value: string) => void }) {
  return (
    <NumberedLines {...code}>
      <textarea
        aria-label="File text"
        // biome-ignore lint/a11y/noAutofocus: it appears because the person wants to type
        autoFocus
        spellCheck={false}
        wrap="off"
        value={shownText(code.value)}
        onChange={({ target }) => onChange(editedText(code.value, target.value))}
      />
    </NumberedLines>
  )
}

function NumberedLines({ value, language, children }: PropsWithChildren<CodeProps>) {
  const lines = value.split('\n').length
  const numbers = useMemo(() => Array.from({ length: lines }, (_, at) => at + 1).join('\n'), [lines])
  return (
    <div className="files-code">
      <div className="files-strip">
        <span>{language}</span>
        {pluralize(lines, 'line')}
      </div>
      <div className="files-code-lines">
        <pre aria-hidden="true">{numbers}</pre>
        {children}
      </div>
    </div>
  )
}

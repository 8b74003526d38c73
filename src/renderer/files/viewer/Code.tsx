import { type PropsWithChildren, useMemo } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { ColouredCode } from '../../chat/markdown/highlight/ColouredCode'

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
  // A text area knows only line feeds, and would rewrite every line of such a file.
  const lineEnd = code.value.includes('\r\n') ? '\r\n' : '\n'
  return (
    <NumberedLines {...code}>
      <textarea
        aria-label="File text"
        // biome-ignore lint/a11y/noAutofocus: it appears because the person wants to type
        autoFocus
        spellCheck={false}
        wrap="off"
        value={code.value.replaceAll('\r\n', '\n')}
        onChange={({ target }) => onChange(target.value.replaceAll('\n', lineEnd))}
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

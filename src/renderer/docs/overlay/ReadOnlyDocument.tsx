import type { ComponentProps } from 'react'
import { ReadOnlyMarkdown } from '../ReadOnlyMarkdown'
import '../editor/editor.css'

interface ReadOnlyDocumentProps extends Omit<ComponentProps<typeof ReadOnlyMarkdown>, 'className'> {
  reason: string
}

/** Stands in for the editor, also for exports and slides. */
export const ReadOnlyDocument = ({ reason, ...document }: ReadOnlyDocumentProps) => (
  <>
    <div className="docs-problem" role="status">
      <p>{reason}</p>
    </div>
    <div className="docs-editor">
      <div className="docs-editor-page">
        <ReadOnlyMarkdown className="docs-editor-surface" {...document} />
      </div>
    </div>
  </>
)

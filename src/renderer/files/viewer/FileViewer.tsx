import { ArrowLeft, CircleAlert, FileQuestion } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useStore } from 'zustand'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { Button, EmptyState, IconButton, lazyView, NameField, SectionLoading } from '../../ui'
import { openErrorText } from '../../ui/plainErrorText'
import type { FileBrowserModel, OpenFile } from '../model/fileBrowser'
import { languageOf, wholeText } from '../model/fileKinds'
import { CodeEditor, CodeView } from './Code'
import { HtmlPreview } from './HtmlPreview'
import { PreviewGuard } from './PreviewGuard'
import './viewer.css'

const MarkdownView = lazyView(async () => (await import('./MarkdownView')).MarkdownView, <SectionLoading />)

interface FileProps {
  browser: FileBrowserModel
  file: OpenFile
}

export function FileToolbar({ browser, file }: FileProps) {
  const { editorText, isRenaming, isWriting } = useStore(browser.state)
  const name = fileNameOf(file.path)
  const text = file.session ? undefined : wholeText(file)
  return (
    <div className="files-toolbar">
      <IconButton
        size="small"
        label="Back to the folder"
        icon={<ArrowLeft />}
        onClick={browser.showListing}
      />
      <span className="files-name" title={file.path}>
        {isRenaming ? (
          <NameField
            label="File name"
            name={name}
            onRename={browser.rename}
            onEnd={() => browser.setRenaming(false)}
          />
        ) : !file.error ? (
          <button
            type="button"
            aria-label={`Rename ${name}`}
            title="Rename"
            // The caret stays in a document. Any other file is read anew under its new name, and can't be written on.
            onMouseDown={event => file.session && event.preventDefault()}
            onClick={() => browser.setRenaming(true)}
          >
            {name}
          </button>
        ) : (
          name
        )}
      </span>
      {editorText !== undefined ? (
        <>
          <small role="status">{editorText === file.content ? 'Saved' : 'Edited'}</small>
          <Button size="small" look="quiet" onClick={browser.cancelEdit}>
            Cancel
          </Button>
          <Button size="small" look="primary" busy={isWriting} onClick={browser.save}>
            Save
          </Button>
        </>
      ) : (
        text !== undefined && (
          <Button size="small" onClick={() => browser.edit(text)}>
            Edit
          </Button>
        )
      )}
    </div>
  )
}

export function FileViewer({ browser, file }: FileProps) {
  const isEditing = useStore(browser.state, ({ editorText }) => editorText !== undefined)

  function saveByKey(event: KeyboardEvent): void {
    if (event.key !== 's' || !(event.metaKey || event.ctrlKey) || event.altKey) return
    event.preventDefault()
    void (file.session ? file.session.flush() : browser.save())
  }

  return (
    // Its key brings another file, and one that was just saved, back to the top. A renamed document stays where it is.
    // biome-ignore lint/a11y/noStaticElementInteractions: the key comes from the editor in it
    <div key={`${isEditing}:${file.session ? '' : file.path}`} className="files-viewer" onKeyDown={saveByKey}>
      <PreviewGuard onRetry={browser.refresh} onReturnToFiles={browser.showListing}>
        <Content browser={browser} file={file} />
      </PreviewGuard>
    </div>
  )
}

function Content({ browser, file }: FileProps) {
  const editorText = useStore(browser.state, state => state.editorText)
  const { path, session, error, content = '' } = file
  const language = languageOf(path)
  if (session)
    return <MarkdownView session={session} projectPath={browser.rootPath} onDiscard={browser.discardFile} />
  if (editorText !== undefined)
    return <CodeEditor value={editorText} language={language} onChange={browser.edit} />
  if (error)
    return (
      <EmptyState
        isFailure
        icon={<CircleAlert />}
        title={openErrorText(error, 'This file can’t be opened')}
        action={<Button onClick={browser.refresh}>Try again</Button>}
      />
    )
  if (file.truncated || file.binary || content.includes('\0'))
    return (
      <EmptyState icon={<FileQuestion />} title="This file can’t be shown here">
        {file.truncated ? 'It is larger than 200 KB.' : 'It isn’t text.'}
      </EmptyState>
    )
  const source = <CodeView value={content} language={language} />
  return language === 'HTML' ? (
    <HtmlPreview fileName={fileNameOf(path)} content={content} sourceView={source} />
  ) : (
    source
  )
}

import { History } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { Button } from '../../ui'
import './versionHistory.css'
import { versionPreviewText } from './versionPreviewText'

interface Props {
  bridge: Pick<Bridge, 'markdownVersions'>
  path: string
  onRestore: (text: string) => void
}

export function VersionHistoryToggle({ onRestore, ...source }: Props) {
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="docs-versions">
      <Button
        look="quiet"
        size="small"
        icon={<History />}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        Version history
      </Button>
      {isOpen && (
        <VersionHistoryPanel
          key={source.path}
          {...source}
          onRestore={text => {
            setOpen(false)
            onRestore(text)
          }}
        />
      )}
    </div>
  )
}

function VersionHistoryPanel(props: Props) {
  const answer = useVersions(props)
  const [chosen, choose] = useState<string>()
  const id = chosen ?? answer?.versions?.[0]?.id
  return (
    <section aria-label="Previous versions">
      {!answer && <p>Loading versions…</p>}
      {answer && !answer.versions && <p role="alert">{answer.error || 'Could not load versions.'}</p>}
      {answer?.versions?.length === 0 && <p>No previous versions yet.</p>}
      {id && (
        <>
          <select aria-label="Previous version" value={id} onChange={({ target }) => choose(target.value)}>
            {answer?.versions?.map(({ id, savedAt, recovered }) => (
              <option key={id} value={id}>
                {recovered && 'Unsaved draft · '}
                {new Date(savedAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'medium' })}
              </option>
            ))}
          </select>
          <VersionPreview key={id} id={id} {...props} />
        </>
      )}
    </section>
  )
}

function VersionPreview({ id, ...props }: Props & { id: string }) {
  const answer = useVersions(props, id)
  if (!answer) return <p>Loading preview…</p>
  const { content, error } = answer
  if (content === undefined) return <p role="alert">{error || 'Could not read this version.'}</p>
  return (
    <>
      <pre>{versionPreviewText(content)}</pre>
      <Button size="small" onClick={() => props.onRestore(content)}>
        Restore this version
      </Button>
    </>
  )
}

/** The list or, with an `id`, that version. Undefined at first. */
function useVersions({ bridge, path }: Props, id?: string) {
  const [answer, setAnswer] = useState<Awaited<ReturnType<Bridge['markdownVersions']>>>()
  useEffect(() => {
    bridge.markdownVersions(path, id).then(setAnswer, error => setAnswer({ error: messageOf(error) }))
  }, [bridge, path, id])
  return answer
}

import { PanelRightClose } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../../ui'
import type { ThreadArtifact } from '../../helpers'
import './artifact.css'
import { PlanChecklist, type StepKey } from './PlanChecklist'

interface ArtifactPaneProps {
  collapsed: boolean
  onToggle: () => void
  artifact?: ThreadArtifact
  onBuild?: (artifact: ThreadArtifact) => void
  building?: boolean
}

/** Beside the chat: the plan or the changed files of the last turn. */
export function ArtifactPane({
  collapsed,
  onToggle,
  artifact,
  onBuild,
  building = false,
}: ArtifactPaneProps) {
  if (collapsed || !artifact) return null
  return (
    <aside className="chat-artifact-pane" aria-label={artifact.kind === 'plan' ? 'Plan' : 'Changes'}>
      <header>
        <IconButton label="Hide artifact" icon={<PanelRightClose />} onClick={onToggle} />
        {artifact.kind === 'plan' ? 'Plan' : 'Changes'}
      </header>
      {/* What is ticked off belongs to one plan. */}
      <ArtifactBody key={artifact.messageId} artifact={artifact} />
      {artifact.kind === 'plan' && onBuild && (
        <footer>
          <Button look="primary" disabled={building} onClick={() => onBuild(artifact)}>
            {building ? 'Building…' : 'Build this plan'}
          </Button>
        </footer>
      )}
    </aside>
  )
}

function ArtifactBody({ artifact }: { artifact: ThreadArtifact }) {
  const [checked, setChecked] = useState<ReadonlyMap<StepKey, boolean>>(new Map())
  if (artifact.kind === 'diff') return <FilesChangedList files={artifact.files} />
  return (
    <PlanChecklist
      plan={artifact.plan}
      checked={checked}
      onToggleStep={(step, isDone) => setChecked(new Map(checked).set(step, !isDone))}
    />
  )
}

const FilesChangedList = ({ files }: { files: readonly string[] }) => (
  <div className="chat-artifact-body">
    <h3>Files changed</h3>
    <ul>
      {files.map(file => (
        <li key={file} title={file}>
          {file}
        </li>
      ))}
    </ul>
  </div>
)

import { Button } from '../../../ui'
import type { ThreadArtifact } from '../../helpers'
import './artifact.css'
import { pluralize } from '../../../../lib/base/text/pluralize'
import { stepsOf } from './stepsOf'

interface ArtifactBarProps {
  artifact?: ThreadArtifact
  paneCollapsed: boolean
  onView: () => void
  onBuild: (artifact: ThreadArtifact) => void
  building?: boolean
}

/** Above the composer: the last turn has brought forth something to look at. */
export function ArtifactBar({
  artifact,
  paneCollapsed,
  onView,
  onBuild,
  building = false,
}: ArtifactBarProps) {
  if (!artifact) return null
  const isPlan = artifact.kind === 'plan'
  return (
    <section className="chat-artifact-bar" aria-label={isPlan ? 'Plan ready' : 'Changes ready'}>
      <strong>{isPlan ? 'Plan ready' : 'Changes ready'}</strong>
      <span title={artifact.title}>{artifact.title}</span>
      <small>
        {isPlan
          ? `${stepsOf(artifact.plan).length} steps · ${pluralize(artifact.plan.phases.length, 'phase')}`
          : pluralize(artifact.files.length, 'file')}
      </small>
      {paneCollapsed && (
        <Button size="small" onClick={onView}>
          View
        </Button>
      )}
      {isPlan && (
        <Button size="small" look="primary" disabled={building} onClick={() => onBuild(artifact)}>
          {building ? 'Building…' : 'Build'}
        </Button>
      )}
    </section>
  )
}

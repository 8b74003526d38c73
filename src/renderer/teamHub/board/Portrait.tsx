import { Folder } from 'lucide-react'
import { TeammatePortrait } from '../../members/roster/TeammatePortrait'
import { parseActorId } from '../state/actorId'

/** A member has the face that the team chat shows. The work of a project or a feature has none. */
export function Portrait({ actorId, isWorking }: { actorId: string; isWorking?: boolean }) {
  const { kind, slug } = parseActorId(actorId)
  if (kind === 'member') return <TeammatePortrait slug={slug} presence={isWorking ? 'working' : undefined} />
  return (
    <span className="team-hub-portrait" aria-hidden="true">
      <Folder />
    </span>
  )
}

import { Folder } from 'lucide-react'
import { TeammatePortrait } from '../../members/roster/TeammatePortrait'
import { parseActorId } from '../state/actorId'

/** A member has the same face as in the team chat. Projects and features have none. */
export function Portrait({ actorId, isWorking }: { actorId: string; isWorking?: boolean }) {
  const { kind, slug } = parseActorId(actorId)
  if (kind === 'member') return <TeammatePortrait slug={slug} presence={isWorking ? 'working' : undefined} />
  return (
    <span className="team-hub-portrait" aria-hidden="true">
      <Folder />
    </span>
  )
}

import { useEffect } from 'react'
import { usePlace, useWorkbench } from '../../frame'
import { readTeam } from '../../members/readTeam'
import { TeamWorkList } from '../../members/work/AllWork'

export function AllWorkScreen() {
  const workbench = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  // The team may not have been loaded yet.
  useEffect(() => {
    if (projectId) void readTeam(workbench, projectId)
  }, [workbench, projectId])
  return <TeamWorkList projectId={projectId} />
}

import type { Project } from '../../../types'
import { useWorkbench } from '../../frame'
import { teammatesOf } from '../../members/teammates'
import type { HireHost } from './hireSteps'

export function useHiring({
  id,
  path = '',
}: Project): Pick<HireHost, 'onDraftTeammate' | 'onCreateTeammate'> {
  const workbench = useWorkbench()
  return {
    onDraftTeammate: description => workbench.bridge.draftProjectMember({ projectPath: path, description }),
    onCreateTeammate: contract => teammatesOf(workbench).createTeammate(id, contract),
  }
}

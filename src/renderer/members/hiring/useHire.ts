import type { Backend } from '../../../types'
import { useWorkbench } from '../../frame'
import { localWorldOf } from '../../world/useLocalWorld'
import { teammatesOf } from '../teammates'
import { teamScreenOf } from '../teamScreen'
import { contractInSetup } from './memberSetup'

/** Hires a teammate by its name alone and takes the person to their first meeting. Rejects when nobody was hired. */
export function useHire(projectId: string) {
  const workbench = useWorkbench()
  return async (name: string, engine?: Backend): Promise<void> => {
    const { slug, error, code } = await teammatesOf(workbench).createTeammate(
      projectId,
      contractInSetup(name),
      engine,
    )
    if (!slug)
      throw new Error(code === 'already_exists' ? 'A teammate with this name exists already.' : error)
    // The dashboard or the world may lie over their first chat.
    teamScreenOf(workbench).dispatch({ type: 'close' })
    localWorldOf(workbench).closeWorld()
  }
}

import { useStore } from 'zustand'
import { memberThreadLabel } from '../../../lib/members/deskKey'
import { useWorkbench } from '../../frame'
import { teamPanelOf } from './teamPanel'

/** As the team shows it. Until the roster is there, it is made of the slug, which lacks all but plain letters. */
export const useMemberName = (projectId: string, slug: string | undefined): string | undefined =>
  useStore(
    teamPanelOf(useWorkbench()).state,
    ({ teamByProject }) =>
      slug &&
      (teamByProject[projectId]?.find(member => member.slug === slug)?.name || memberThreadLabel(slug)),
  )

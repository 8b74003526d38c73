import { useStore } from 'zustand'
import { listedMemberName } from '../../../lib/members/deskKey'
import { useWorkbench } from '../../frame'
import { teamPanelOf } from './teamPanel'

/** The member's shown name. Until the roster is there, it is made from the slug, which has only plain letters. */
export const useMemberName = (projectId: string, slug: string | undefined): string | undefined =>
  useStore(
    teamPanelOf(useWorkbench()).state,
    ({ teamByProject }) => slug && listedMemberName(teamByProject[projectId] ?? [], slug),
  )

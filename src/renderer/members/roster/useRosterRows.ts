import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { useHomePlayerStatus } from '../../homePlayer/homeStatus'
import { memberActorId } from '../../teamHub/state/actorId'
import { memberRunsOf } from '../../teamHub/state/memberRuns'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { memberStreamOf } from '../memberStream'
import { type RosterRow, teamChatRosterRows } from './rosterRows'

export function useRosterRows(projectId: string): RosterRow[] {
  const workbench = useWorkbench()
  const chatFacts = useChatState(
    useShallow(({ threadsByProject, messagesByThread, runningThreads, runStarts }) => ({
      threadsByProject,
      messagesByThread,
      runningThreads,
      runStarts,
    })),
  )
  const [team, archived, isHomeHidden] = useStore(
    teamPanelOf(workbench).state,
    useShallow(
      state =>
        [
          state.teamByProject[projectId],
          state.archivedByProject[projectId],
          state.homeHiddenByProject[projectId],
        ] as const,
    ),
  )
  const runs = useStore(memberRunsOf(workbench).state)
  const cards = useStore(memberStreamOf(workbench).memberCardsByKey)
  const home = useHomePlayerStatus()
  // His chats stay within reach while he waits for a repair.
  const hasHomePlayer = home?.state === 'ready' || Boolean(home?.jobs)
  return useMemo(
    () =>
      teamChatRosterRows({
        ...chatFacts,
        projectId,
        team: team ?? [],
        archivedSlugs: archived?.map(({ slug }) => slug) ?? [],
        isHomeHidden: isHomeHidden === true,
        hasHomePlayer,
        runOf(slug) {
          const actorId = memberActorId(projectId, slug)
          return {
            isOperating: runs.operating.has(actorId),
            isAwake: runs.awake.has(actorId),
            startedAt: runs.tickStarts[actorId],
            card: cards[`${projectId}:${slug}`],
          }
        },
      }),
    [chatFacts, projectId, team, archived, isHomeHidden, hasHomePlayer, runs, cards],
  )
}

import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { Bridge } from '../../../../bridge/page'
import type { NuvroFileSummary, NuvroLogEntry } from '../../../types'
import { loggedTurns } from '../../chat/loggedTurns'
import { useChatState } from '../../chat/model'
import { useActiveProject, useWorkbench } from '../../frame'
import type { OwnedChat } from '../room/forOwnedChats'

export interface Desk {
  content: string | null
  files: NuvroFileSummary[]
  /** Newest first. */
  logs: NuvroLogEntry[]
  loading: boolean
}

const NOTHING = { content: null, files: [], logs: [] }

/** What the project holds of the teammate or the feature that a chat belongs to, and all chats that belong to it. */
export function useDesk({ projectId, teamMember, feature }: OwnedChat) {
  const { bridge } = useWorkbench()
  const path = useActiveProject()?.path
  const key = `${projectId}:${teamMember}:${feature}`
  const turnsLogged = useStore(loggedTurns)
  const [read, setRead] = useState<{ key: string } & Awaited<ReturnType<typeof readDesk>>>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn that has ended has written a log
  useEffect(() => {
    let isWanted = true
    // If this fails, the desk looks empty.
    void readDesk(bridge, path, teamMember, feature)
      .catch(() => NOTHING)
      .then(desk => isWanted && setRead({ ...desk, key }))
    return () => {
      isWanted = false
    }
  }, [bridge, key, path, turnsLogged])

  const listed = useChatState(state => state.threadsByProject[projectId])
  const threads = (listed ?? []).filter(({ nuvroContext: of, archivedAt }) =>
    teamMember ? of?.teamMember === teamMember && !archivedAt : of?.feature === feature,
  )
  const known = read?.key === key ? read : undefined
  const desk: Desk = { ...(known ?? NOTHING), loading: !known }
  return { desk, threads, feature: known?.feature ?? { title: feature ?? '', status: '' } }
}

async function readDesk(
  bridge: Bridge,
  path: string | undefined,
  teamMember: string | undefined,
  slug = '',
): Promise<Omit<Desk, 'loading'> & { feature?: { title: string; status: string } }> {
  if (!path) return NOTHING
  if (teamMember) return bridge.readProjectMemberDesk(path, teamMember)
  const [{ content }, files, logs, features] = await Promise.all([
    bridge.readProjectNuvroDoc(path, 'feature', slug),
    bridge.listProjectFeatureFiles(path, slug),
    bridge.listProjectNuvroLogs(path, 'feature', slug),
    bridge.listProjectFeatures(path),
  ])
  return { content, files, logs, feature: features.find(known => known.slug === slug) }
}

import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { DEFAULT_MEMBER, deskThreadsOf } from '../../chat/desks'
import { useChatState } from '../../chat/model'
import { ChatScreen } from '../../chat/screen/ChatScreen'
import { usePlace, useWorkbench } from '../../frame'
import { Button, EmptyState, lazyView } from '../../ui'
import { useLocalWorld } from '../../world/useLocalWorld'
import { markTeamChatStage, noteTeamChatStartup } from '../teamChatStartupWaterfall'
import { teamScreenOf } from '../teamScreen'
import { memberDesksOf } from './memberDesks'

const AllWork = lazyView(async () => (await import('../work/AllWork')).AllWork)
const TeamChatWorld = lazyView(async () => (await import('../../world/TeamChatWorld')).TeamChatWorld)

/** A project's home screen: the desk of the teammate who is selected in the roster. */
export function TeamChatView() {
  const workbench = useWorkbench()
  const projectId = usePlace(place => place.projectId)
  const slug = usePlace(place => place.memberSlug) || DEFAULT_MEMBER
  const showsAllWork = useStore(teamScreenOf(workbench).state, state => state.showsAllWork)
  const world = useLocalWorld()
  useEffect(() => {
    noteTeamChatStartup({ viewMounted: true })
    // A hidden window has no frames.
    const frame = requestAnimationFrame(() => markTeamChatStage('first-paint'))
    return () => cancelAnimationFrame(frame)
  }, [])
  if (!projectId) return null
  if (world) return <TeamChatWorld world={world} />
  return showsAllWork ? <AllWork projectId={projectId} /> : <Desk projectId={projectId} slug={slug} />
}

function Desk({ projectId, slug }: { projectId: string; slug: string }) {
  const workbench = useWorkbench()
  const threadId = usePlace(place => place.threadId)
  const isOwnChat = useChatState(state => state.contextByThread[threadId]?.teamMember === slug)
  const [failed, setFailed] = useState<string>()
  const key = `${projectId}:${slug}`
  const hasFailed = failed === key

  // biome-ignore lint/correctness/useExhaustiveDependencies: when the place loses its chat, the desk is looked up again
  useEffect(() => {
    if (hasFailed) return
    let isWanted = true
    async function show(): Promise<void> {
      const desk = await memberDesksOf(workbench).resolveTeamMemberThread(projectId, slug)
      if (!isWanted) return
      if (desk) workbench.navigation.go({ memberSlug: slug, threadId: desk }, { leavesTrace: false })
      else setFailed(key)
    }
    void show()
    // Coming back to a window that stood open all night is a visit too.
    window.addEventListener('focus', show)
    return () => {
      isWanted = false
      window.removeEventListener('focus', show)
    }
  }, [workbench, key, hasFailed, isOwnChat])

  if (isOwnChat) return <ChatScreen />
  if (!hasFailed) return null
  return (
    <EmptyState
      isFailure
      title="This chat could not be read."
      action={
        <>
          <Button onClick={() => setFailed(undefined)}>Try again</Button>
          <Button look="quiet" onClick={() => deskThreadsOf(workbench).openMemberChatTab(projectId, slug)}>
            New chat
          </Button>
        </>
      }
    >
      Nothing in it was changed.
    </EmptyState>
  )
}

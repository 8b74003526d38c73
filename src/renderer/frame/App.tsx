import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { Bridge } from '../../../bridge/page'
import { ComposingProvider } from '../chat/composer'
import { ChatsProvider } from '../chat/model'
import { MessageCardsProvider } from '../chat/thread'
import { EnginesProvider } from '../engines'
import { Welcome } from '../onboarding/Welcome'
import { Slot, TooltipProvider } from '../ui'
import { contributions } from './contributions'
import { Frame } from './Frame'
import { UnreadableProjects } from './opening/OpeningFailure'
import './opening/opening.css'
import { useLookOfEngine } from './useLookOfEngine'
import { useWorkbench, WorkbenchProvider } from './workbench/useWorkbench'
import { createWorkbench } from './workbench/workbench'

/** A window from its first moment on. */
export function App({ bridge }: { bridge: Bridge }) {
  const [workbench] = useState(() => createWorkbench(bridge, contributions))
  return (
    <WorkbenchProvider value={workbench}>
      <ChatsProvider value={workbench.chats}>
        <EnginesProvider value={workbench.engines}>
          <ComposingProvider value={workbench.composing}>
            <MessageCardsProvider value={workbench.slots.messageCards}>
              <TooltipProvider>
                <Opening />
              </TooltipProvider>
            </MessageCardsProvider>
          </ComposingProvider>
        </EnginesProvider>
      </ChatsProvider>
    </WorkbenchProvider>
  )
}

function Opening() {
  const workbench = useWorkbench()
  const [hasOpened, setOpened] = useState(false)
  useLookOfEngine()
  useEffect(() => {
    void workbench.open().then(() => {
      setOpened(true)
      // Each by itself: an area that throws keeps neither the window nor the others from starting.
      for (const start of workbench.slots.start) queueMicrotask(() => start(workbench))
    })
  }, [workbench])

  // Neither the person nor an area can take the window anywhere before it stands where it begins.
  if (!hasOpened) return <Starting />
  return (
    <>
      <Opened />
      <Slot items={workbench.slots.overlays} />
    </>
  )
}

function Opened() {
  const { list, failure = '' } = useStore(useWorkbench().projects.state)
  if (!list) return <UnreadableProjects reason={failure} />
  return list.length > 0 ? <Frame /> : <Welcome />
}

/** Seen only when the start takes longer than it should. */
const Starting = () => (
  <p className="frame-starting" role="status">
    Starting…
  </p>
)

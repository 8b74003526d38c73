import { useEffect, useLayoutEffect, useState } from 'react'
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

const LATE_MS = 600
const STARTS_WITHIN_MS = 200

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
  // Its answers are mostly there by now, and the browser needn't lay anything out before it has them.
  useLayoutEffect(() => void workbench.open().then(() => setOpened(true)), [workbench])
  useEffect(() => {
    if (!hasOpened) return
    const startAreas = () => {
      // Each by itself: an area that throws keeps neither the window nor the others from starting.
      for (const start of workbench.slots.start) queueMicrotask(() => start(workbench))
    }
    // After the window's first drawing, also in a window that nobody sees.
    requestIdleCallback(startAreas, { timeout: STARTS_WITHIN_MS })
  }, [workbench, hasOpened])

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
function Starting() {
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(setLate, LATE_MS, true)
    return () => clearTimeout(timer)
  }, [])
  return (
    isLate && (
      <p className="frame-starting" role="status">
        Starting…
      </p>
    )
  )
}

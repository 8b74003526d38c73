import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { Bridge } from '../../../bridge/page'
import { ComposingProvider } from '../chat/composer'
import { ChatsProvider } from '../chat/model'
import { EnginesProvider } from '../engines'
import { TooltipProvider } from '../ui'
import { Frame } from './Frame'
import { UnreadableProjects } from './opening/OpeningFailure'
import './opening/opening.css'
import { Welcome } from './opening/Welcome'
import { useLookOfEngine } from './useLookOfEngine'
import { useWorkbench, WorkbenchProvider } from './workbench/useWorkbench'
import { createWorkbench } from './workbench/workbench'

/** A window from its first moment on. */
export function App({ bridge }: { bridge: Bridge }) {
  const [workbench] = useState(() => createWorkbench(bridge))
  return (
    <WorkbenchProvider value={workbench}>
      <ChatsProvider value={workbench.chats}>
        <EnginesProvider value={workbench.engines}>
          <ComposingProvider value={workbench.composing}>
            <TooltipProvider>
              <Opening />
            </TooltipProvider>
          </ComposingProvider>
        </EnginesProvider>
      </ChatsProvider>
    </WorkbenchProvider>
  )
}

function Opening() {
  const { account, open, projects } = useWorkbench()
  const { list, failure } = useStore(projects.state)
  useLookOfEngine()
  useEffect(() => {
    void open()
    // Chats with the engines on this computer need no account.
    account.load().catch(() => {})
  }, [open, account])

  if (list) return list.length > 0 ? <Frame /> : <Welcome />
  return failure ? <UnreadableProjects reason={failure} /> : <Starting />
}

/** Seen only when the start takes longer than it should. */
const Starting = () => (
  <p className="starting" role="status">
    Starting…
  </p>
)

import type { ReactNode } from 'react'
import { WorkbenchProvider } from '../../../src/renderer/frame/workbench/useWorkbench'
import type { Workbench } from '../../../src/renderer/frame/workbench/workbench'
import { TooltipProvider } from '../../../src/renderer/ui'

// Messages use the workbench only when one of their buttons is pressed.
const unused = {} as Workbench

/** What a chat's messages expect of the window around them. */
export const AroundAChat = ({ children }: { children: ReactNode }) => (
  <WorkbenchProvider value={unused}>
    <TooltipProvider>{children}</TooltipProvider>
  </WorkbenchProvider>
)

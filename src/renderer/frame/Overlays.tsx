import { CodexApprovals } from '../chat/tools'
import { UpdatePrompt } from '../updates/UpdatePrompt'
import { useWorkbench } from './workbench/useWorkbench'

/** What lies over every main view. */
export function Overlays() {
  const { updatePrompt } = useWorkbench()
  return (
    <>
      {/* There are no settings yet to open. */}
      <UpdatePrompt prompt={updatePrompt} onOpenSettings={() => {}} />
      <CodexApprovals />
    </>
  )
}

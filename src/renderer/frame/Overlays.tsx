import { lazy, Suspense } from 'react'
import { useChatState } from '../chat/model'
import { UpdatePrompt } from './update/UpdatePrompt'
import { useWorkbench } from './workbench/useWorkbench'

const CodexApprovals = lazy(() => import('../chat/tools').then(tools => ({ default: tools.CodexApprovals })))

/** What lies over every main view. The code of most of it comes when it is first needed. */
export function Overlays() {
  const { updatePrompt } = useWorkbench()
  const isApprovalAwaited = useChatState(({ codexApprovals }) => codexApprovals.length > 0)
  return (
    <>
      {/* There are no settings yet to open. */}
      <UpdatePrompt prompt={updatePrompt} onOpenSettings={() => {}} />
      {isApprovalAwaited && (
        <Suspense>
          <CodexApprovals />
        </Suspense>
      )}
    </>
  )
}

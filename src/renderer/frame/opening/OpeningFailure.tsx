import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, EmptyState } from '../../ui'
import { useWorkbench } from '../workbench/useWorkbench'

/** The list of projects can't be read. When a new one begins, the main process keeps the damaged file. */
export function UnreadableProjects({ reason }: { reason: string }) {
  const { open, listActions } = useWorkbench()
  return (
    <OpeningFailure
      title="Your projects can’t be opened"
      action={
        <>
          <Button onClick={open}>Try again</Button>
          <Button look="quiet" onClick={() => listActions.addFolder().catch(open)}>
            Begin a new list with a folder
          </Button>
        </>
      }
    >
      {reason}
    </OpeningFailure>
  )
}

/** The page isn't in a window of the application, or the application has gone. */
export const Unreachable = () => (
  <OpeningFailure title="This window can’t reach Nuvro">Close it and start Nuvro again.</OpeningFailure>
)

const OpeningFailure = (about: { title: string; action?: ReactNode; children: ReactNode }) => (
  <main className="frame-opening-failure">
    <EmptyState isFailure icon={<CircleAlert />} {...about} />
  </main>
)

import { FolderPlus } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { AccountButton } from '../../account/AccountButton'
import { Button } from '../../ui'
import { useWorkbench } from '../workbench/useWorkbench'

/** Everything begins with a folder. */
export function Welcome() {
  const { dialogs, projects, listActions } = useWorkbench()
  const isAdding = useStore(projects.state, state => state.isAdding)
  const [failure, setFailure] = useState('')
  return (
    <main className="frame-welcome">
      <h1>Begin with a folder</h1>
      <p>Pick one that you’re working in, and talk about it with the coding engines on this computer.</p>
      <Button
        look="primary"
        size="large"
        icon={<FolderPlus />}
        busy={isAdding}
        onClick={() => {
          setFailure('')
          listActions.addFolder().catch(error => setFailure(String(error.message ?? error)))
        }}
      >
        Add a folder
      </Button>
      <Button look="quiet" onClick={() => dialogs.open('projectPicker')}>
        Find or create a project
      </Button>
      {failure && <p role="alert">{failure}</p>}
      <AccountButton />
    </main>
  )
}

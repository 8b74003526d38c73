import { ArchiveRestore, Trash2 } from 'lucide-react'
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { Button, Dialog, Disclosure, IconButton, TextField } from '../../ui'
import { HOME_PLAYER_NAME } from '../homePlayer/homeSetup'
import { teamScreenOf } from '../teamScreen'
import { teammateRemovalOf } from './teammateRemoval'

export function ArchivedTeammates({ projectId }: { projectId: string }) {
  const workbench = useWorkbench()
  const archived = useStore(teamPanelOf(workbench).state, state => state.archivedByProject[projectId])
  const { dispatch } = teamScreenOf(workbench)
  if (!archived?.length) return null
  return (
    <Disclosure className="members-archived" heading={`Archived · ${archived.length}`}>
      <ul>
        {archived.map(entry => (
          <li key={entry.archiveId}>
            <strong>{entry.name}</strong>
            <IconButton
              size="small"
              label={`Restore ${entry.name}`}
              icon={<ArchiveRestore />}
              onClick={() => teammateRemovalOf(workbench).restore(entry)}
            />
            <IconButton
              size="small"
              label={`${entry.home ? 'Uninstall' : 'Delete'} ${entry.name}`}
              icon={<Trash2 />}
              onClick={() => dispatch(entry.home ? { type: 'uninstall' } : { type: 'delete', entry })}
            />
          </li>
        ))}
      </ul>
      <TypedConfirmation />
    </Disclosure>
  )
}

function TypedConfirmation() {
  const workbench = useWorkbench()
  const { state, dispatch } = teamScreenOf(workbench)
  const { confirmation, request, error } = useStore(state, ({ panel }) => panel)
  // If a narrow window hides the sidebar, this dialog must not come back with it.
  useEffect(() => () => dispatch({ type: 'cancel' }), [dispatch])
  if (confirmation.kind === 'none') return null
  const [verb, name, loss] =
    confirmation.kind === 'delete'
      ? ['Delete', confirmation.entry.name, 'Their files and chats are deleted for good.']
      : ['Uninstall', HOME_PLAYER_NAME, 'The model is removed from this Mac, for all projects.']
  const typed = confirmation.text.trim()
  const matches =
    confirmation.kind === 'delete' ? typed.toLowerCase() === name.trim().toLowerCase() : typed === name
  const { confirm } = teammateRemovalOf(workbench)
  const cancel = () => dispatch({ type: 'cancel' })
  return (
    <Dialog
      open
      isQuestion
      size="small"
      onOpenChange={cancel}
      title={`${verb} ${name}?`}
      description={loss}
      actions={
        <>
          <Button onClick={cancel}>Cancel</Button>
          <Button look="danger" disabled={!matches} busy={request === 'working'} onClick={confirm}>
            {verb}
          </Button>
        </>
      }
    >
      <TextField
        label={`Type ${name} to confirm`}
        value={confirmation.text}
        error={error || undefined}
        onChange={({ target }) => dispatch({ type: 'confirm', text: target.value })}
        onKeyDown={event => {
          // The list of teammates around this dialog would take the keys.
          event.stopPropagation()
          if (event.key === 'Enter' && matches) void confirm()
        }}
      />
    </Dialog>
  )
}

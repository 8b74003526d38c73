import { Folder, FolderPlus } from 'lucide-react'
import { type DragEvent, useEffect, useReducer } from 'react'
import { LISTED_AS } from '../../lib/security/privacyPanes'
import type { Result } from '../../types'
import { useWorkbench } from '../frame'
import { atRest, Group, Note, nextRequestId, Row, thrownText } from '../settings'
import { Button, useStableCallback } from '../ui'
import { machine } from '../ui/machine'
import { type FolderAccess, type FolderAccessState, folderAccessReducer } from './folderAccess'

const FULL_DISK = { granted: 'Granted', not_granted: `Not granted. ${LISTED_AS}`, unknown: 'Not known' }

/** The folders beyond the projects that engines may read. */
export function FolderAccessSettings() {
  const { bridge } = useWorkbench()
  const [{ grants, fullDiskAccess = 'unknown', isBusy, error }, dispatch] = useReducer(
    folderAccessReducer,
    atRest as FolderAccessState,
  )

  const request = useStableCallback(
    async (
      type: 'list' | 'grant' | 'revoke',
      call: () => Promise<Result<FolderAccess>>,
      clearError: boolean = true,
    ) => {
      const id = nextRequestId()
      const failure = type === 'list' ? 'Could not read folder access.' : 'Could not change folder access.'
      dispatch(type === 'list' ? { type: 'listStarted', id } : { type: 'begin', id, clearError })
      const { ok, error, ...access } = await call().catch(thrown => ({
        ok: false,
        error: thrownText(thrown, failure),
      }))
      dispatch(ok ? { type, id, ...access } : { type: 'error', id, message: error || failure })
      dispatch({ type: 'finish', id })
    },
  )
  useEffect(() => void request('list', bridge.folderAccessList), [bridge, request])

  const pick = () =>
    request('grant', async () => {
      const path = await bridge.pickDirectory()
      return path ? bridge.folderAccessGrant(path, 'pick') : { ok: true }
    })

  async function drop(event: DragEvent): Promise<void> {
    event.preventDefault()
    event.stopPropagation()
    // The failure of one folder stays while the next is granted.
    for (const [index, file] of [...event.dataTransfer.files].entries())
      await request(
        'grant',
        async () => bridge.folderAccessGrant(await bridge.pathForFile(file), 'drop'),
        index === 0,
      )
  }

  return (
    <Group
      title="Folder access"
      aside={
        <Button size="small" icon={<FolderPlus />} busy={isBusy} onClick={pick}>
          Allow a folder
        </Button>
      }
      onDragOver={event => event.preventDefault()}
      onDrop={drop}
    >
      <Note tone="danger">{error}</Note>
      {!grants?.length && (
        <Row
          title={grants ? 'Only your projects' : 'Folders'}
          detail="Drop a folder here to let engines read it too."
        />
      )}
      {grants?.map(({ path, name }) => (
        <Row
          key={path}
          icon={<Folder />}
          title={name}
          detail={path}
          controls={
            <Button
              aria-label={`Remove ${name}`}
              busy={isBusy}
              onClick={() => request('revoke', () => bridge.folderAccessRevoke(path))}
            >
              Remove
            </Button>
          }
        />
      ))}
      {machine.platform === 'darwin' && (
        <Row
          dot={fullDiskAccess === 'granted' ? 'success' : 'neutral'}
          title="Full Disk Access"
          detail={FULL_DISK[fullDiskAccess]}
          controls={
            <Button onClick={() => request('grant', bridge.openFullDiskAccess)}>Open System Settings</Button>
          }
        />
      )}
    </Group>
  )
}

import { Cloud, Folder, FolderGit2, FolderOpen, FolderPlus, Search } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useStore } from 'zustand'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import type { Project } from '../../../types'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { useWorkbench } from '../../frame'
import { Button, Dialog, TextField } from '../../ui'
import { machine } from '../../ui/machine'
import { plainErrorText } from '../../ui/plainErrorText'
import { BusinessLinks } from './BusinessLinks'
import { Choice } from './Choice'
import './projectPicker.css'
import { useFolderSearch } from './useFolderSearch'
import { usePicker } from './usePicker'

const isMac = machine.platform === 'darwin'

/** Adds a project. Whoever signs in meanwhile gets a picker of their own. */
export default function ProjectPicker({ onClose }: { onClose: () => void }) {
  const session = useStore(accountOf(useWorkbench()).state, ({ config }) => config?.accountSession)
  return <WaysToProjects key={session} onClose={onClose} />
}

/** A folder that is found, picked or made, or a workspace in the cloud. */
function WaysToProjects({ onClose }: { onClose: () => void }) {
  const workbench = useWorkbench()
  const account = accountOf(workbench)
  const isSignedOut = useStore(account.state, ({ config }) => !!config && !isSignedIn(config))
  const [filter, setFilter] = useState('')
  async function onAdded(project: Project): Promise<void> {
    await workbench.listActions.showAdded(project)
    onClose()
  }
  function signIn(): void {
    onClose()
    account.showSignIn(true)
  }
  const picker = usePicker(onAdded)
  const found = useFolderSearch(filter, onAdded)
  const { local, create, cloud } = picker
  const isBusy = [local, create, cloud].some(({ kind }) => kind === 'pending') || found.add.kind === 'adding'

  return (
    <Dialog open onOpenChange={onClose} title="Add project">
      <div className="projects-picker">
        <TextField
          label="Find a folder or workspace"
          placeholder="Find a folder or workspace"
          hidesLabel
          icon={<Search />}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        />
        <div className="projects-picker-lists">
          <Folders found={found} isBusy={isBusy} />
          {isSignedOut ? (
            <Offer title="In the cloud" note="Sign in to Nuvro to connect cloud workspaces.">
              <Button onClick={signIn}>Sign in</Button>
            </Offer>
          ) : (
            <Workspaces picker={picker} filter={filter.trim().toLowerCase()} isBusy={isBusy} />
          )}
          {!filter && <BusinessLinks />}
        </div>
        {picker.failure && <p role="alert">{picker.failure}</p>}
        {local.kind === 'closed' ? (
          <footer>
            <Button icon={<FolderOpen />} busy={isBusy} onClick={picker.openLocal}>
              Open a folder…
            </Button>
            <Button icon={<FolderPlus />} busy={isBusy} onClick={() => picker.createLocal(filter.trim())}>
              {create.kind === 'pending' ? 'Creating…' : 'New project…'}
            </Button>
          </footer>
        ) : (
          <Offer
            title={isMac ? 'Open the Mac folder picker' : 'Choose a folder'}
            note={`${isMac ? 'macOS may ask about Documents, Downloads, or other sidebar folders. That is the system picker showing favorites. ' : ''}Nuvro only keeps access to the folder you choose.`}
          >
            <Button look="primary" autoFocus busy={isBusy} onClick={picker.addLocal}>
              {local.kind === 'pending' ? 'Opening picker' : 'Choose folder'}
            </Button>
            <Button look="quiet" busy={isBusy} onClick={picker.closeLocal}>
              Not now
            </Button>
          </Offer>
        )}
      </div>
    </Dialog>
  )
}

function Folders({ found, isBusy }: { found: ReturnType<typeof useFolderSearch>; isBusy: boolean }) {
  const { hasAgreed, folders, error, search, add } = found
  if (!hasAgreed)
    return (
      <Offer
        title="Let Nuvro find your folders"
        note="It looks at the names of folders in your home folder, never in Desktop, Documents, Downloads or iCloud Drive. Nothing leaves this computer."
      >
        <Button onClick={found.agree}>Search my folders</Button>
      </Offer>
    )
  return (
    <section aria-label="Folders">
      <h3>On this computer</h3>
      {error && <p role="alert">{error}</p>}
      {folders.map(({ path, name, parent, isGit }) => (
        <Choice
          key={path}
          icon={isGit ? <FolderGit2 /> : <Folder />}
          name={name}
          detail={add.kind === 'adding' && add.path === path ? 'Adding…' : parent}
          disabled={isBusy}
          onClick={() => found.addFolder(path)}
        />
      ))}
      {folders.length === 0 && !error && (
        <p role="status">{search.kind === 'loading' ? 'Searching…' : 'No folder found'}</p>
      )}
    </section>
  )
}

function Workspaces({
  picker,
  filter,
  isBusy,
}: {
  picker: ReturnType<typeof usePicker>
  filter: string
  isBusy: boolean
}) {
  const { kind, error, cloud } = picker
  const shown = picker.workspaces.filter(({ name, detail }) =>
    `${name} ${detail}`.toLowerCase().includes(filter),
  )
  return (
    <section aria-label="Cloud workspaces">
      <h3>In the cloud</h3>
      {shown.map(workspace => (
        <Choice
          key={workspace.id}
          icon={<Cloud />}
          name={workspace.name}
          detail={
            cloud.kind === 'pending' && cloud.id === workspace.id
              ? 'Adding…'
              : capitalizeLabel(workspace.detail)
          }
          disabled={isBusy}
          onClick={() => picker.addCloud(workspace)}
        />
      ))}
      {kind === 'loading' && <p role="status">Loading cloud workspaces…</p>}
      {kind === 'ready' && error && (
        <p role="alert">{plainErrorText(error, 'Could not load cloud workspaces.')}</p>
      )}
      {kind === 'ready' && !error && shown.length === 0 && (
        <p role="status">{filter ? 'No match' : 'No cloud workspaces yet'}</p>
      )}
    </section>
  )
}

const Offer = ({ title, note, children }: { title: string; note: string; children: ReactNode }) => (
  <div className="projects-picker-offer">
    <strong>{title}</strong>
    <p>{note}</p>
    <footer>{children}</footer>
  </div>
)

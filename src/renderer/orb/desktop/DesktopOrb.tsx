/** The overlay in which the orb thinks about the active project, on the chosen computer. */
import { CircleAlert } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { OrbComputerSelection } from '../../../types'
import { accountOf } from '../../account/accountOf'
import { useActiveProject, useWorkbench } from '../../frame'
import { ViewErrorBoundary } from '../../frame/failures/ViewErrorBoundary'
import { Button, Dialog, EmptyState, Spinner, usePoll } from '../../ui'
import { cloudExecutor } from './cloudExecutor'
import { type CloudCall, type ComputerPicker, createComputerPicker } from './computerPicker'
import { DesktopOrbView } from './DesktopOrbView'
import { localExecutor } from './localExecutor'
import { orbJobStoreOf } from './orbJobStore'
import { createOrbSession, type OrbProject } from './orbSession'
import './desktopOrb.css'

const POLL_MS = 5000

export function DesktopOrb({ onClose }: { onClose(): void }) {
  const { id = '', name, path } = useActiveProject() ?? {}
  const session = useStore(accountOf(useWorkbench()).state, ({ config }) => config?.accountSession)
  return (
    <Dialog open onOpenChange={onClose} title={name || 'Orb'} label="Desktop Orb" className="orb-desk">
      <ViewErrorBoundary view="orb">
        <DesktopOrbSurface
          key={[id, session].join()}
          projectId={id}
          projectName={name || 'this project'}
          projectPath={path}
        />
      </ViewErrorBoundary>
    </Dialog>
  )
}

function DesktopOrbSurface(project: OrbProject) {
  const { bridge } = useWorkbench()
  const [picker] = useState(() => createComputerPicker(bridge, project.projectId))
  const { setting, error } = useStore(picker.state)
  useEffect(() => {
    void picker.load()
    return picker.close
  }, [picker])

  if (setting) {
    const { target, accountId, workspace } = setting
    const computer = target === 'cloud' ? `${accountId} ${workspace?.workspaceId}` : target
    return (
      <OnComputer key={computer} project={project} setting={setting} call={picker.call}>
        <ComputerChoice picker={picker} setting={setting} />
      </OnComputer>
    )
  }
  if (!error) return <EmptyState icon={<Spinner />} title="Loading your computer setting…" />
  const actions = (
    <div className="orb-desk-actions">
      <Button look="primary" onClick={picker.goOnWithoutCloud}>
        Use This Mac
      </Button>
      <Button onClick={() => picker.load()}>Retry cloud connection</Button>
    </div>
  )
  return <EmptyState isFailure icon={<CircleAlert />} title={error} action={actions} />
}

interface OnComputerProps {
  project: OrbProject
  setting: OrbComputerSelection
  call: CloudCall
  children: ReactNode
}

/** Mounted anew for each computer. */
function OnComputer({ project, setting, call, children }: OnComputerProps) {
  const workbench = useWorkbench()
  const store = orbJobStoreOf(workbench)
  const [executor] = useState(() =>
    setting.target === 'cloud' ? cloudExecutor(project, setting, call) : localExecutor(workbench, project),
  )
  const [session] = useState(() => createOrbSession(project, executor, store))
  useEffect(session.open, [])
  usePoll(session.refreshJobs, POLL_MS)
  return (
    <>
      <header className="orb-desk-bar">
        {children}
        <p>{executor.note}</p>
      </header>
      <DesktopOrbView session={session} store={store} />
    </>
  )
}

function ComputerChoice({ picker, setting }: { picker: ComputerPicker; setting: OrbComputerSelection }) {
  const { busy, error } = useStore(picker.state)
  const { target, workspace, workspaces } = setting
  const isCloud = target === 'cloud'
  function choose(id: string): void {
    const chosen = workspaces.find(({ workspaceId }) => workspaceId === id)
    if (chosen) void picker.select('cloud', chosen)
  }
  return (
    <>
      <div className="orb-desk-toggle">
        <button type="button" aria-pressed={!isCloud} onClick={() => isCloud && picker.select('this-mac')}>
          This Mac
        </button>
        <button type="button" aria-pressed={isCloud} onClick={() => isCloud || picker.switchToCloud()}>
          Cloud
        </button>
      </div>
      <label>
        Computer{' '}
        <select
          aria-label="Cloud workspace"
          value={workspace?.workspaceId ?? ''}
          disabled={busy}
          onChange={({ target }) => choose(target.value)}
        >
          <option value="">Choose cloud workspace…</option>
          {workspaces.map(({ workspaceId, name }) => (
            <option key={workspaceId} value={workspaceId}>
              {name}
            </option>
          ))}
        </select>
      </label>
      {error && <p role="alert">{error}</p>}
    </>
  )
}

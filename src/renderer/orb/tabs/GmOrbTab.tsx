/** The area over which the main process lays the project's orb, and what it shows without one. */
import { CircleAlert } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { useActiveProject, useWorkbench } from '../../frame'
import { Button, EmptyState, ForScreenReaders, Spinner } from '../../ui'
import { onThisComputer } from '../../ui/machine'
import { useViewPlacement } from '../../ui/useViewPlacement'
import './orbTab.css'

interface Opened {
  ok: boolean
  reason?: string
  line?: string
  installCommand?: string
}

export function GmOrbTab() {
  const projectPath = useActiveProject()?.path ?? null
  const [attempt, setAttempt] = useState(0)
  return (
    <Orb
      key={`${attempt} ${projectPath}`}
      projectPath={projectPath}
      onRetry={() => setAttempt(attempt + 1)}
    />
  )
}

function Orb({ projectPath, onRetry }: { projectPath: string | null; onRetry(): void }) {
  const { bridge, dialogs } = useWorkbench()
  const area = useRef<HTMLElement>(null)
  const [opened, setOpened] = useState<Opened>()
  useEffect(() => {
    bridge.orbOpen(projectPath).then(setOpened, error => setOpened({ ok: false, line: messageOf(error) }))
  }, [bridge, projectPath])

  const isCovered = useViewPlacement(area, bridge.orbSetBounds)
  // Until this project's orb has answered, the view may still show another's.
  const isVisible = opened?.ok === true && !isCovered
  useEffect(() => {
    if (!isVisible) return
    bridge.orbSetVisible(true).catch(closing)
    return () => void bridge.orbSetVisible(false).catch(closing)
  }, [bridge, isVisible])

  const needsInstall = opened?.reason === 'not_installed' || opened?.reason === 'too_old'
  return (
    <section ref={area} className="orb-tab" aria-label="Orb" data-running={opened?.ok || undefined}>
      <ForScreenReaders as="h1">Orb</ForScreenReaders>
      {!opened && <EmptyState icon={<Spinner />} title="Starting the orb…" />}
      {opened && !opened.ok && (
        <EmptyState
          isFailure
          icon={<CircleAlert />}
          title={onThisComputer(opened.line || 'The orb stopped before it was ready.')}
          action={
            <>
              {needsInstall && (
                <Button look="primary" onClick={() => dialogs.openSettings('computer')}>
                  Install it in Settings
                </Button>
              )}
              <Button onClick={onRetry}>Try again</Button>
            </>
          }
        >
          {needsInstall && (
            <>
              Settings can do it for you. Or run <code>{opened.installCommand}</code> in a terminal.
            </>
          )}
        </EmptyState>
      )}
    </section>
  )
}

/** These calls fail only for a closing window. */
const closing = () => {}

import { useState } from 'react'
import type { BootstrapInstallResult, BootstrapTool } from '../../types'
import { EngineAccounts } from '../engines/settings/EngineAccounts'
import { useWorkbench } from '../frame'
import {
  approvalResultReducer,
  Badge,
  Command,
  Note,
  Row,
  refreshResultReducer,
  thrownText,
  useCopy,
  useRequestView,
} from '../settings'
import { Button } from '../ui'
import { LOCAL_TOOLS } from './localTools'

export interface RefreshMessage {
  ok: boolean
  text: string
}

interface SetupToolCardProps {
  tool: BootstrapTool
  ready: boolean
  /** It is there, and needs no installer. */
  isSignedOut: boolean
  detail: string
  onOpen: () => void
  /** Looks for the tool anew, and answers whether it is there. */
  onRefresh: () => Promise<boolean>
}

/** A tool of this computer. Its installer runs only at a second press. */
export function SetupToolCard(props: SetupToolCardProps) {
  const { tool, ready, isSignedOut, detail, onOpen, onRefresh } = props
  const { bridge } = useWorkbench()
  const { title, command } = LOCAL_TOOLS[tool]
  const { copiedKey, copy } = useCopy()
  const [isConfirming, setConfirming] = useState(false)
  const [showsAccounts, setShowsAccounts] = useState(false)
  const engine = tool !== 'nuvro' && (ready || isSignedOut) && tool
  const installer = useRequestView<BootstrapInstallResult>(approvalResultReducer)
  const refresh = useRequestView<RefreshMessage>(refreshResultReducer)

  const check = () =>
    refresh.run(
      async () => {
        const ok = await onRefresh()
        return { ok, text: ok ? `${title} is installed.` : `${title} was not found on this computer.` }
      },
      error => ({ ok: false, text: thrownText(error, `Could not check ${title}.`) }),
    )

  function install(): void {
    setConfirming(false)
    void installer.run(
      async () => {
        const confirmation = {
          confirmed: true,
          source: 'setup-computer-installer',
          tool,
          issuedAt: Date.now(),
        } as const
        const result = await bridge.installBootstrapTool(tool, confirmation)
        // The installer has verified it; only the card's dot would be late.
        if (result.ok) await onRefresh().catch(() => {})
        return result
      },
      error => ({ ok: false, error: thrownText(error, '') }),
    )
  }

  return (
    <Row
      data-bootstrap-tool={tool}
      dot={ready ? 'success' : 'neutral'}
      title={
        <>
          {title} <Badge tone={ready ? 'success' : 'neutral'}>{ready ? 'Ready' : 'Optional'}</Badge>
        </>
      }
      detail={isSignedOut ? 'Not signed in' : detail}
      controls={
        <>
          {/* An engine doesn't know that its maker has ended the sign-in. */}
          {engine && (
            <Button aria-expanded={showsAccounts} onClick={() => setShowsAccounts(!showsAccounts)}>
              {isSignedOut ? 'Sign in' : 'Sign in again'}
            </Button>
          )}
          <Button busy={refresh.isBusy} busyLabel="Checking…" onClick={check}>
            Check
          </Button>
        </>
      }
    >
      {engine && showsAccounts && <EngineAccounts engine={engine} />}
      {!ready && !isSignedOut && (
        <>
          <Command>{command}</Command>
          <div className="settings-row-controls">
            <Button
              look={isConfirming ? 'primary' : 'plain'}
              busy={installer.isBusy}
              busyLabel="Installing…"
              onClick={() => (isConfirming ? install() : setConfirming(true))}
            >
              {isConfirming ? 'Confirm install' : 'Install'}
            </Button>
            <Button look="quiet" onClick={() => copy(tool, command)}>
              {copiedKey ? 'Copied' : 'Copy step'}
            </Button>
            <Button look="quiet" onClick={onOpen}>
              Open setup
            </Button>
          </div>
          <Note tone="warning">{isConfirming && 'Confirm to run the installer.'}</Note>
        </>
      )}
      {installer.value && <InstallResult tool={tool} result={installer.value} />}
      <Note tone={refresh.value?.ok ? 'neutral' : 'danger'}>{refresh.value?.text}</Note>
    </Row>
  )
}

const InstallResult = ({
  tool,
  result: { ok, error, logPath, rollback },
}: {
  tool: BootstrapTool
  result: BootstrapInstallResult
}) => (
  <Note tone={ok ? 'success' : 'danger'} data-bootstrap-result={tool}>
    <strong>{ok ? 'Installed and verified' : error || 'Installer failed'}</strong>
    {logPath && <div data-bootstrap-log={logPath}>Log: {logPath}</div>}
    {rollback && <div>Rollback: {rollback}</div>}
  </Note>
)

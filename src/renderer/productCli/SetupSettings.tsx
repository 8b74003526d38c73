import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { BootstrapTool, NuvroReadiness } from '../../types'
import { isSignedIn } from '../account/account'
import { accountOf } from '../account/accountOf'
import { isSignedOut, useEnginesState } from '../engines'
import { useActiveProject, useWorkbench } from '../frame'
import { Group, Note, Row, refreshResultReducer, thrownText, useRequestView } from '../settings'
import { Button, useStableCallback } from '../ui'
import { onThisComputer } from '../ui/machine'
import { LOCAL_TOOLS } from './localTools'
import { type RefreshMessage, SetupToolCard } from './SetupToolCard'

const TOOLS = Object.keys(LOCAL_TOOLS) as BootstrapTool[]

/** Whether the person can work on this computer, and the tools that they may add. */
export function SetupSettings() {
  const workbench = useWorkbench()
  const { bridge, engines } = workbench
  const cwd = useActiveProject()?.path
  const account = accountOf(workbench)
  const config = useStore(account.state, state => state.config)
  const readiness = useEnginesState(state => state.readiness)
  const [isCloudReady, setCloudReady] = useState(false)
  const [nuvro, setNuvro] = useState<NuvroReadiness['nuvroCli']>()
  const [updatesItself, setUpdatesItself] = useState(true)
  const checkAll = useRequestView<RefreshMessage>(refreshResultReducer)

  /** Answers which tools are there now. */
  const look = useStableCallback(async () => {
    const [{ cloud, nuvroCli: nuvro }] = await Promise.all([
      bridge.getNuvroReadiness(cwd),
      engines.refreshReadiness(),
    ])
    setCloudReady(cloud.ready)
    setNuvro(nuvro)
    const found = { ...engines.state.getState().readiness, nuvro }
    return TOOLS.filter(tool => found[tool]?.ok || isSignedOut(found[tool]))
  })
  // "Check all" tells why it fails.
  useEffect(() => void look().catch(() => {}), [look])
  useEffect(() => {
    // The section about updates tells what is wrong.
    bridge.getUpdateStatus().then(
      ({ status }) => setUpdatesItself(status !== 'unsupported'),
      () => {},
    )
  }, [bridge])

  const known = { ...readiness, nuvro }
  const isReady = (tool: BootstrapTool) => known[tool]?.ok === true
  return (
    <>
      <SetupReadinessCard
        fastWorks={isSignedIn(config) || isCloudReady}
        hasLocalTools={TOOLS.some(isReady)}
        updatesItself={updatesItself}
        isBusy={checkAll.isBusy}
        message={checkAll.value}
        onCheck={() =>
          checkAll.run(
            async () => ({
              ok: true,
              text: `Found ${(await look()).length} of ${TOOLS.length} local tools.`,
            }),
            error => ({ ok: false, text: thrownText(error, 'Could not check this computer.') }),
          )
        }
        onDashboard={() => account.openWebsite('/dashboard')}
        onSignIn={() => account.showSignIn(true)}
      />
      <Group title="Local AI">
        {TOOLS.map(tool => (
          <SetupToolCard
            key={tool}
            tool={tool}
            ready={isReady(tool)}
            isSignedOut={isSignedOut(known[tool])}
            detail={onThisComputer(
              ((isReady(tool) || tool === 'nuvro') && known[tool]?.detail) || LOCAL_TOOLS[tool].purpose,
            )}
            onOpen={() => account.openWebsite(`/setup/${tool}`)}
            onRefresh={async () => (await look()).includes(tool)}
          />
        ))}
      </Group>
    </>
  )
}

interface SetupReadinessCardProps {
  fastWorks: boolean
  hasLocalTools: boolean
  updatesItself: boolean
  isBusy: boolean
  message?: RefreshMessage
  onCheck: () => void
  onDashboard: () => void
  onSignIn: () => void
}

const SetupReadinessCard = ({
  fastWorks,
  hasLocalTools,
  updatesItself,
  isBusy,
  message,
  onCheck,
  onDashboard,
  onSignIn,
}: SetupReadinessCardProps) => (
  <div className="settings-rows">
    <Row
      dot={fastWorks ? 'success' : 'warning'}
      title={fastWorks ? 'Ready to work' : 'Almost ready'}
      controls={
        <>
          <Button look="quiet" onClick={onDashboard}>
            Cloud dashboard
          </Button>
          <Button busy={isBusy} busyLabel="Checking…" onClick={onCheck}>
            Check all
          </Button>
          {!fastWorks && (
            <Button look="primary" onClick={onSignIn}>
              Sign in
            </Button>
          )}
        </>
      }
    >
      <Note tone={message?.ok ? 'neutral' : 'danger'}>{message?.text}</Note>
    </Row>
    <div className="settings-tiles">
      <Row
        dot={fastWorks ? 'success' : 'warning'}
        title="Nuvro 2 Fast"
        detail={fastWorks ? 'Works now' : 'Sign in to use it'}
      />
      <Row
        dot={hasLocalTools ? 'success' : 'neutral'}
        title="Local tools"
        detail={hasLocalTools ? 'Detected' : 'Optional'}
      />
      <Row
        dot={updatesItself ? 'success' : 'neutral'}
        title="Updates"
        detail={updatesItself ? 'Automatic' : 'By hand'}
      />
    </div>
  </div>
)

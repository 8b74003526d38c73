import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { Backend, Result } from '../../../types'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import { useActiveProject, useWorkbench } from '../../frame'
import { Badge, Group, Note, Row, runResultReducer, thrownText, useRequestView } from '../../settings'
import { Button } from '../../ui'
import { isCloudEngine } from '../enginePickerGroups'
import { useEnginesState } from '../hooks'
import { LifeAppEnginePanel } from '../lifeApps/LifeAppEnginePanel'
import { AcpApprovals } from './AcpApprovals'
import { DefaultEnginePanel } from './DefaultEnginePanel'
import { EngineAccounts } from './EngineAccounts'
import { type EngineCard, engineCards } from './engineCards'
import { Improvement } from './Improvement'
import { MuseConnectForm } from './MuseConnectForm'

export const EngineSettings = () => (
  <>
    <DefaultEnginePanel />
    <LifeAppEnginePanel />
    <EngineCards />
    <AcpApprovals />
    <Improvement />
  </>
)

function EngineCards() {
  const workbench = useWorkbench()
  const { bridge, engines } = workbench
  /** The project may name an agent of its own, which answers without the cloud computer. */
  const cwd = useActiveProject()?.path
  const account = accountOf(workbench)
  const accountSession = useStore(account.state, ({ config }) => config?.accountSession)
  const readiness = useEnginesState(state => state.readiness)
  const defaultEngine = useEnginesState(state => state.defaults.backend)
  const [isCloudReady, setCloudReady] = useState(false)
  const [opened, setOpened] = useState<Backend>()
  const [checking, setChecking] = useState<Backend>()
  const checked = useRequestView<Result<{ id: Backend }>>(runResultReducer)

  useEffect(() => void engines.checkReadiness(), [engines])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another person has another cloud
  useEffect(() => {
    // "Check" tells why it fails.
    bridge.getNuvroReadiness(cwd).then(
      ({ cloud }) => setCloudReady(cloud.ready),
      () => {},
    )
  }, [bridge, accountSession, cwd])

  async function check({ id, name }: EngineCard) {
    if (isCloudEngine({ id })) {
      const { cloud } = await bridge.getNuvroReadiness(cwd)
      setCloudReady(cloud.ready)
      const error = isSignedIn(account.state.getState().config)
        ? `${name} is not ready: ${cloud.reason}.`
        : `Sign in to Nuvro to use ${name}.`
      return { id, ok: cloud.ready, error }
    }
    await engines.refreshReadiness()
    const now = engineCards({ readiness: engines.state.getState().readiness, isCloudReady, defaultEngine })
    return { id, ok: now.some(card => card.id === id && card.ready), error: `${name} is not ready.` }
  }

  function press(card: EngineCard): void {
    const { id, name, action } = card
    if (action === 'Check') {
      setChecking(id)
      void checked.run(
        () => check(card),
        thrown => ({ id, ok: false, error: thrownText(thrown, `Could not check ${name}.`) }),
      )
    } else if (action !== 'Set up') setOpened(opened === id ? undefined : id)
    // These two have an installer.
    else if (id === 'codex' || id === 'claude-acp') workbench.dialogs.openSettings('computer')
    else account.openWebsite(`/setup/${id}`)
  }

  return (
    <Group title="Cloud and local AI">
      {engineCards({ readiness, isCloudReady, defaultEngine }).map(card => {
        const { id, name, detail, ready, active, action } = card
        const result = !checked.isBusy && checked.value?.id === id ? checked.value : undefined
        return (
          <Row
            key={id}
            role="group"
            aria-label={name}
            dot={ready ? 'success' : 'neutral'}
            title={
              <>
                {name} {active && <Badge>Default</Badge>}
              </>
            }
            detail={detail}
            controls={
              <Button
                busy={checked.isBusy && checking === id}
                busyLabel="Checking…"
                aria-expanded={action === 'Check' || action === 'Set up' ? undefined : opened === id}
                onClick={() => press(card)}
              >
                {action}
              </Button>
            }
          >
            {result && (
              <Note tone={result.ok ? 'success' : 'danger'}>
                {result.ok ? `${name} is ready.` : result.error}{' '}
                {!result.ok && isCloudEngine(card) && !isSignedIn(account.state.getState().config) && (
                  <Button size="small" onClick={() => account.showSignIn(true)}>
                    Sign in
                  </Button>
                )}
              </Note>
            )}
            {opened === id &&
              (id === 'muse' ? (
                <MuseConnectForm onConnected={engines.refreshReadiness} />
              ) : (
                <EngineAccounts engine={id === 'codex' ? 'codex' : 'claude'} />
              ))}
          </Row>
        )
      })}
    </Group>
  )
}

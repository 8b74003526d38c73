import { useEffect, useReducer } from 'react'
import { LISTED_AS } from '../../lib/security/privacyPanes'
import type { ComputerUseStatus } from '../../types'
import { atRest, Badge, Group, Note, nextRequestId, Row, Switch, thrownText } from '../settings'
import { Button, useStableCallback } from '../ui'
import { machine } from '../ui/machine'
import { computerUseRequestsReducer } from './computerUseRequests'
import { useComputerUseStatus } from './computerUseStatus'

const isMac = machine.platform === 'darwin'

export function ComputerUseSettings() {
  const { api: computerUse, status, setStatus } = useComputerUseStatus()
  const [{ isBusy, error }, dispatch] = useReducer(computerUseRequestsReducer, atRest)

  const request = useStableCallback(
    async (call: () => Promise<ComputerUseStatus>, toggle: boolean = false) => {
      const id = nextRequestId()
      dispatch({ type: 'start', id, toggle })
      await call().then(setStatus, thrown =>
        dispatch({
          type: 'fail',
          id,
          message: thrownText(thrown, 'Could not reach computer use. Try again.'),
        }),
      )
      dispatch({ type: 'finish', id, toggle })
    },
  )

  // Here, unlike in the hook, a status that can't be read is told.
  useEffect(() => {
    void request(computerUse.getStatus)
  }, [computerUse, request])

  const openPane = (pane: 'screen' | 'accessibility') =>
    request(async () => {
      const answer = await computerUse.openPermissionPane(pane)
      if (!answer.ok) throw new Error(answer.error || 'Could not open System Settings.')
      return computerUse.getStatus()
    })

  return (
    <Group title="Computer use">
      <Row
        title="Let engines use this computer"
        detail={
          isMac
            ? 'They see the screen, click and type. You are asked before each new app.'
            : 'This needs a Mac with Apple silicon, and cannot run on this computer.'
        }
        controls={
          <>
            {status?.active && (
              <Button look="danger" onClick={() => request(async () => (await computerUse.stop()).status)}>
                Stop
              </Button>
            )}
            <Switch
              label="Computer use"
              isOn={status?.enabled === true}
              disabled={!status || isBusy || !(isMac || status.enabled)}
              onChange={isOn => request(() => computerUse.setEnabled(isOn), true)}
            />
          </>
        }
      />
      <Note tone={status ? 'danger' : 'neutral'}>{error}</Note>
      {status && isMac && (
        <>
          <ComputerPermissionRow
            title="Screen Recording"
            detail="To see what is on the screen."
            granted={status.screenRecording === 'granted'}
            onOpen={() => openPane('screen')}
          />
          <ComputerPermissionRow
            title="Accessibility"
            detail="To click and type."
            granted={status.accessibility}
            onOpen={() => openPane('accessibility')}
          />
          <Note>{!(status.screenRecording === 'granted' && status.accessibility) && LISTED_AS}</Note>
          {status.allowedApps.map(name => (
            <Row
              key={name}
              title={name}
              detail="Always allowed"
              controls={
                <Button
                  aria-label={`Remove ${name}`}
                  onClick={() => request(() => computerUse.removeAllowedApp(name))}
                >
                  Remove
                </Button>
              }
            />
          ))}
        </>
      )}
    </Group>
  )
}

interface ComputerPermissionRowProps {
  title: string
  detail?: string
  granted: boolean
  onOpen: () => void
}

function ComputerPermissionRow({ title, detail, granted, onOpen }: ComputerPermissionRowProps) {
  const tone = granted ? 'success' : 'warning'
  return (
    <Row
      data-computer-permission={title}
      dot={tone}
      title={
        <>
          {title}
          <Badge tone={tone} data-computer-permission-state={granted ? 'granted' : 'not-granted'}>
            {granted ? 'Granted' : 'Not granted'}
          </Badge>
        </>
      }
      detail={detail}
      controls={<Button onClick={onOpen}>Open System Settings</Button>}
    />
  )
}

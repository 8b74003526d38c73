import { useEffect } from 'react'
import type { InterfacePayload } from '../../types'
import { useWorkbench } from '../frame'
import { Group, Note, Row, SegmentedChoice, useStatusActions } from '../settings'
import { Button } from '../ui'
import { interfaceDisplayName } from './interfacePalette'
import { useThemeChoice } from './useThemeChoice'

export const LookSettings = () => (
  <Group title="Appearance">
    <Row title="Theme" controls={<SegmentedChoice label="Theme" {...useThemeChoice()} />} />
    <InterfaceRow />
  </Group>
)

/** The look that the person or an agent has set, with buttons to undo or reset it. */
function InterfaceRow() {
  const { bridge } = useWorkbench()
  const { status: payload, error, setStatus, act } = useStatusActions<InterfacePayload>()
  useEffect(() => {
    const load = () => bridge.interfaceGet().then(setStatus, fail)
    void act(load, 'Could not load the interface. Reopen Settings.')
    return bridge.onInterfaceChanged(setStatus)
  }, [bridge, act, setStatus])

  const reset = (to: 'previous' | 'default') =>
    act(
      () => bridge.interfaceReset({ to }).then(answer => (answer.ok ? setStatus(answer) : fail()), fail),
      'Could not reset the interface. Try again.',
    )
  return (
    <Row
      title="Interface"
      detail={payload ? interfaceDisplayName(payload) : 'Default'}
      controls={
        <>
          <Button title="Undo interface" disabled={!payload?.canUndo} onClick={() => reset('previous')}>
            Undo
          </Button>
          <Button title="Reset interface" disabled={!payload?.canReset} onClick={() => reset('default')}>
            Reset
          </Button>
        </>
      }
    >
      <Note tone="danger">{error}</Note>
    </Row>
  )
}

/** Without a message, as the store's are written for agents. */
function fail(): never {
  throw new Error()
}

import { useEffect, useReducer } from 'react'
import type { MacBrowserJobsSnapshot } from '../../../types'
import { accountOf } from '../../account/accountOf'
import { useWorkbench } from '../../frame'
import { atRest, Group, Note, nextRequestId, Row, Switch } from '../../settings'
import { Button } from '../../ui'
import { jobsStatusLine, type MacBrowserJobsView, macBrowserJobsReducer } from './macBrowserJobs'

const TITLE = 'Browse from texts on this Mac'
const PURPOSE = 'What you ask Nuvro in a text message can use a browser window here.'

/** The switch that lets the cloud browse on this computer for requests that the person sent as texts. */
export function MacBrowserJobsPanel() {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const [{ snapshot, isBusy, error }, dispatch] = useReducer(
    macBrowserJobsReducer,
    atRest as MacBrowserJobsView,
  )

  useEffect(() => {
    const id = nextRequestId()
    dispatch({ type: 'load', id })
    bridge.macBrowserJobsGet().then(
      snapshot => dispatch({ type: 'loaded', id, snapshot }),
      () => {
        dispatch({
          type: 'error',
          id,
          message: 'Could not load this setting. Reopen Settings.',
        })
        dispatch({ type: 'loaded', id })
      },
    )
    return bridge.onMacBrowserJobsState(value => dispatch({ type: 'update', value }))
  }, [bridge])

  async function request(call: () => Promise<MacBrowserJobsSnapshot>, failure: string, changing = false) {
    const id = nextRequestId()
    dispatch({ type: 'begin', id, changing })
    const answer = await call().catch(() => ({ ok: false, error: failure }))
    if (!answer.ok) dispatch({ type: 'error', id, message: answer.error || failure })
    else if (changing) dispatch({ type: 'result', id, snapshot: answer })
    dispatch({ type: 'finish', id, changing })
  }

  const isOn = snapshot?.enabled === true
  const isUsable = isOn && !snapshot.unavailable
  return (
    <Group title="Browsing">
      <Row
        dot={isUsable && snapshot.signedIn ? 'success' : 'neutral'}
        title={TITLE}
        detail={jobsStatusLine(snapshot) || PURPOSE}
        controls={
          <Switch
            label={TITLE}
            isOn={isOn}
            disabled={isBusy || !snapshot}
            onChange={on =>
              request(() => bridge.macBrowserJobsSet(on), 'Could not change this setting. Try again.', true)
            }
          />
        }
      >
        <div className="settings-row-controls">
          {isOn && snapshot.signedIn === false && (
            <Button onClick={() => accountOf(workbench).showSignIn(true)}>Sign in to Nuvro</Button>
          )}
          {snapshot?.job ? (
            <Button
              look="danger"
              onClick={() => request(bridge.macBrowserJobsStop, 'Could not stop browsing. Try again.')}
            >
              Stop
            </Button>
          ) : (
            <Button
              disabled={!isUsable}
              onClick={() =>
                request(bridge.macBrowserJobsOpenSignIn, 'Could not open the sign-in window. Try again.')
              }
            >
              Sign in to Amazon
            </Button>
          )}
        </div>
      </Row>
      <Note tone={snapshot ? 'danger' : 'neutral'}>{error}</Note>
    </Group>
  )
}

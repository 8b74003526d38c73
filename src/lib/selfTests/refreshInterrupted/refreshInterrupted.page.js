import { BUSY_ENGINE, INTERRUPTED_NOTE, offersRetry, openThread, submit } from '../frame/chat.page.js'
import {
  availableButton,
  buttonLabelled,
  judged,
  need,
  shows,
  timesShown,
  waitFor,
} from '../frame/steps.page.js'

const drafts = () =>
  Object.keys(localStorage)
    .filter(key => key.startsWith('tarquen:active-turn-draft'))
    .map(key => localStorage.getItem(key) ?? '')

export const beginTurn = () =>
  judged(1800, async () => {
    await openThread({ title: 'Refresh Interrupted Smoke', ready: 'ready to test refresh' })
    await submit('start a long local turn for refresh smoke')
    need(
      await waitFor(() => availableButton('Stop') && drafts()[0]?.includes('"requestId"'), 100),
      'running turn did not write active draft with requestId',
    )
    return { draftHasRequestId: true }
  })

export const seeTurnRestored = () =>
  judged(1800, async () => {
    const seen = () => ({
      interruptedMarkerHidden: !shows(INTERRUPTED_NOTE),
      stopVisible: buttonLabelled('Stop') !== null,
      draftCleared: drafts().length === 0,
      interruptedActionsVisible: offersRetry(),
    })
    const isRestored = await waitFor(() => {
      need(!timesShown(BUSY_ENGINE), 'already-running text leaked after refresh')
      const { stopVisible, ...wanted } = seen()
      return !stopVisible && Object.values(wanted).every(Boolean)
    }, 150)
    need(isRestored, 'interrupted transcript state did not restore cleanly after reload', {
      draft: drafts().join('\n'),
      stopVisible: seen().stopVisible,
    })
    return { interrupted: true, ...seen(), noAlreadyRunningSpam: true }
  })

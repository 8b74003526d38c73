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

/** This window's unsaved turns. */
const drafts = async () => (await window.tarquen?.takeCutOffTurns()) ?? []

export const beginTurn = () =>
  judged(1800, async () => {
    await openThread({ title: 'Refresh Interrupted Smoke', ready: 'ready to test refresh' })
    await submit('start a long local turn for refresh smoke')
    need(
      await waitFor(async () => availableButton('Stop') && (await drafts())[0]?.requestId, 100),
      'running turn did not write active draft with requestId',
    )
    return { draftHasRequestId: true }
  })

export const seeTurnRestored = () =>
  judged(1800, async () => {
    const seen = async () => ({
      interruptedMarkerHidden: !shows(INTERRUPTED_NOTE),
      stopVisible: buttonLabelled('Stop') !== null,
      draftCleared: (await drafts()).length === 0,
      interruptedActionsVisible: offersRetry(),
    })
    const isRestored = await waitFor(async () => {
      need(!timesShown(BUSY_ENGINE), 'already-running text leaked after refresh')
      const { stopVisible, ...wanted } = await seen()
      return !stopVisible && Object.values(wanted).every(Boolean)
    }, 150)
    need(isRestored, 'interrupted transcript state did not restore cleanly after reload', {
      draft: JSON.stringify(await drafts()),
      stopVisible: (await seen()).stopVisible,
    })
    return { interrupted: true, ...(await seen()), noAlreadyRunningSpam: true }
  })

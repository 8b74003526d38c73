import { BUSY_ENGINE, openThread, startTurn, submit } from '../frame/chat.page.js'
import {
  all,
  availableButton,
  buttonLabelled,
  judged,
  need,
  shows,
  timesShown,
  waitFor,
} from '../frame/steps.page.js'

const FIRST = 'queued follow-up for busy state smoke'
const SECOND = 'second rapid follow-up should stay queued'
const QUEUE_CONTROLS =
  'button[aria-label="Cancel queued"], button[aria-label="Cancel queued activity"], [data-team-hub-run-action="cancel"]'

export const queueTwice = () =>
  judged(2000, async () => {
    await openThread({ title: 'Busy State Smoke', ready: 'ready to test busy state' })
    await startTurn('start a long local turn for busy state smoke')
    await submit(FIRST, {
      button: 'Queue',
      pauseMs: 50,
      noComposer: 'message textarea disappeared before queue',
      noButton: 'queue button unavailable after typing queued message',
    })
    need(await waitFor(() => shows(FIRST), 50, 5000), 'first queued message did not show before second queue')
    await submit(SECOND, {
      button: 'Queue',
      pauseMs: 25,
      noComposer: 'message textarea disappeared before second queue',
      noButton: 'queue button unavailable for second rapid click',
    })
    need(await waitFor(bothWait, 150), 'busy-state smoke did not reach one-running one-queued state')
    const queueControlCount = all(QUEUE_CONTROLS).length
    need(availableButton('Stop'), 'stop button missing after busy-state validation').click()
    return {
      runningVisible: true,
      queuedVisible: true,
      queuedCountVisible: true,
      queueAppended: true,
      noAlreadyRunningSpam: true,
      queueControlCount,
    }
  })

function bothWait() {
  need(!timesShown(BUSY_ENGINE), 'already-running text leaked into transcript')
  return ['Stop', 'Cancel queued'].every(buttonLabelled) && ['Queued (2)', FIRST, SECOND].every(shows)
}

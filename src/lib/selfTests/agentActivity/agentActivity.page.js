import { openThread, showsStoppedTurn, startTurn, submit } from '../frame/chat.page.js'
import { availableButton, enabled, judged, need, one, shows, sleep, waitFor } from '../frame/steps.page.js'

const FOLLOW_UP = 'queued follow-up for activity smoke'
/** For results that are reported but decide nothing. */
const GLANCE_MS = 2000

const runningRow = () => one('[data-team-hub-run-action="stop"][data-team-hub-run-id^="running:"]')
const queuedRow = () => one('[data-team-hub-run-action="cancel"][data-team-hub-run-id^="queued:"]')
const panel = () => one('[data-team-hub-task-chats]')

/** @param {{ inTeamHub: boolean }} how */
export const endActivity = ({ inTeamHub }) =>
  judged(1800, async () => {
    await openThread({ title: 'Agent Activity Smoke', ready: 'ready to test activity' })
    await startTurn('start a long local turn for activity smoke')
    await submit(FOLLOW_UP, {
      button: 'Queue',
      noComposer: 'message textarea disappeared before queue',
      noButton: 'queue button unavailable while turn is running',
    })
    return inTeamHub ? endInTeamHub() : endInComposer()
  })

/** Stop starts the waiting message, so only the kill record proves that the first turn has ended. */
async function endInComposer() {
  const queuedVisible = await waitFor(() => shows(FOLLOW_UP), 100, GLANCE_MS)
  need(availableButton('Stop'), 'stop button unavailable with Team Hub hidden').click()
  const composerStopped = await waitFor(showsStoppedTurn, 100, GLANCE_MS)
  return { activityPanel: null, runningVisible: true, queuedVisible, composerStopped }
}

async function endInTeamHub() {
  need(await waitFor(() => availableButton('Team'), 100), 'activity button unavailable').click()
  await waitFor(() => shows('Team') && panel() && runningRow() && queuedRow(), 150)
  const cancel = need(runningRow() && queuedRow(), 'Team did not show running plus queued controls')
  const activityPanel = panel() !== null

  cancel.click()
  await sleep(100)
  need(enabled(runningRow()), 'activity panel stop button missing after queue cancel').click()
  need(
    await waitFor(() => !runningRow(), 150),
    'stopped transcript state did not appear after activity validation',
  )
  return {
    activityPanel,
    runningVisible: true,
    queuedVisible: true,
    panelCanceled: !queuedRow(),
    panelStopped: true,
    needsVisible: one('section[aria-label="Your decision"]') !== null,
    recentVisible: one('section[aria-label="Latest"]') !== null,
    stoppedText: showsStoppedTurn(),
  }
}

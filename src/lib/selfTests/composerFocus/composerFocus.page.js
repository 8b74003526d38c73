import { composer, INTERRUPTED_NOTE, NO_COMPOSER, offersRetry, openThread } from '../frame/chat.page.js'
import { availableButton, judged, need, shows, sleep } from '../frame/steps.page.js'

export async function focusComposer() {
  const verdict = await judged(2000, async () => {
    await openThread({ title: 'Composer Focus Smoke', ready: 'composer focus smoke user seed' })
    await sleep(200)
    need(offersRetry(), 'stale pending message did not restore interrupted recovery actions')
    need(!shows(INTERRUPTED_NOTE), 'internal interrupted marker is visible before focus')
    need(!shows('voice handoff running'), 'stale pending status label is still visible before focus')
    need(!shows('Working'), 'Working loader is visible before composer focus')

    const field = need(composer(), NO_COMPOSER)
    field.click()
    field.focus()
    await sleep(650)
    need(!shows('Working'), 'Working loader appeared after empty composer focus')
    need(!availableButton('Stop'), 'Stop button appeared after empty composer focus')
    need(!availableButton('Queue'), 'Queue button appeared after empty composer focus')
    return {
      stalePendingRestored: offersRetry(),
      interruptedMarkerHidden: !shows(INTERRUPTED_NOTE),
      focusActive: document.activeElement === field,
      noWorkingAfterFocus: true,
      noStopAfterFocus: true,
      noQueueAfterFocus: true,
    }
  })
  return verdict.ok ? { ...verdict, bodyExcerpt: verdict.bodyExcerpt.slice(-1600) } : verdict
}

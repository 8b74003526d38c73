import { composer, NO_COMPOSER, openThread, submit } from '../frame/chat.page.js'
import { judged, need, sleep } from '../frame/steps.page.js'

/** @param {string} prompt */
export const askForFix = prompt =>
  judged(1400, async () => {
    const isReady = await openThread({ title: 'Context Router Smoke', ready: 'ready for the fix prompt' })
    need(composer(), NO_COMPOSER)
    need(isReady, 'seeded thread messages did not hydrate before send')
    await submit(prompt)
    await sleep(250)
    return { sent: true }
  })

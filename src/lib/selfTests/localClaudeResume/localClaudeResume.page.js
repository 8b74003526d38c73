import { openThread, submit } from '../frame/chat.page.js'
import { judged, need, shows, waitFor } from '../frame/steps.page.js'

/** @param {string} title @param {string} prompt */
export const continueChat = (title, prompt) =>
  judged(1600, async () => {
    await openThread({
      title,
      ready: 'ready for resume smoke',
      missing: 'resume smoke thread did not render',
    })
    await submit(prompt)
    need(await waitFor(() => shows('resume smoke complete'), 200), 'resume smoke result did not render')
    return { sent: true, resultVisible: true }
  })

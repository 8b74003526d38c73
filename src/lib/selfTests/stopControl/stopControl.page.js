import { openThread, showsStoppedTurn, startTurn } from '../frame/chat.page.js'
import { buttonLabelled, judged, need, waitFor } from '../frame/steps.page.js'

export const stopTurn = () =>
  judged(1600, async () => {
    await openThread({ title: 'Stop Control Smoke', ready: 'ready to test stop' })
    const stop = await startTurn('start a long local turn for stop control smoke')
    stop.click()
    need(
      await waitFor(() => showsStoppedTurn() && !buttonLabelled('Stop'), 150),
      'stopped transcript state did not appear after clicking Stop',
    )
    return { stoppedText: true, stopButtonCleared: true }
  })

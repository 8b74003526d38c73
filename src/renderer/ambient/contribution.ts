import type { Contribution, Workbench } from '../frame'
import { ambientStatusOf, hasListened } from './ambientStatus'
import { onceInUse } from './onceInUse'

const ambientIn = async (workbench: Workbench) => (await import('./ambientWindow')).ambientOf(workbench)
const controls = () => import('./controls/NightModeControl')

export const contribution: Contribution = {
  composerButtons: [onceInUse(async () => (await controls()).AmbientListeningButton)],
  aboveComposer: [onceInUse(async () => (await controls()).AmbientPresenceStrip)],
  topBarItems: [onceInUse(async () => (await controls()).AmbientMicrophoneSign)],
  chatHooks: workbench => ({
    noteFor: async chat =>
      ambientStatusOf(workbench).getState().status
        ? (await ambientIn(workbench)).contextFor(chat)
        : undefined,
  }),
  async start(workbench) {
    workbench.bridge.onNightModeEvent(async status => (await ambientIn(workbench)).take(status))
    if (hasListened()) (await ambientIn(workbench)).refresh()
  },
}

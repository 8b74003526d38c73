import { voiceService } from '../../voice/voiceService'
import type { DemoArea } from '../area'

/** The voice button is switched on in the settings. The stand-in understands no speech, so it plays both sides. */
export const demo: DemoArea = {
  start() {
    voiceService.speaksResults = true
    voiceService.onStart = peer => {
      peer.say('This is the demo, so I will put the words into your mouth.')
      setTimeout(() => peer.status === 'active' && peer.hear('Which beds need water today?'), 2000).unref()
    }
    return {}
  },
}

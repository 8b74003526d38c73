/** The voice client in push-to-talk, which no screen asks for. It tells when the microphone was heard. */
import { RealtimeVoiceSession } from '../../src/renderer/voice/session/session'

async function pushAndLetGo() {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: true })
  navigator.mediaDevices.getUserMedia = async () => microphone
  const isHeard = () => microphone.getAudioTracks()[0]!.enabled
  const session = new RealtimeVoiceSession({ auth: window.tarquen!, model: 'gpt-realtime' })
  await session.connect()
  session.setCapturing(false)
  const before = isHeard()
  session.setCapturing(true)
  const held = isHeard()
  session.setCapturing(false)
  return { before, held, after: isHeard() }
}

Object.assign(window, { pushAndLetGo })

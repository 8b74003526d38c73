import { answerOffer, voiceService } from '../../voice/voiceService'
import { json, type Reply, refuse } from '../answers'
import type { RoutedCall, Routes } from '../routing'

const connect =
  (replyWith: (sdp: string) => Reply) =>
  ({ body }: RoutedCall): Reply =>
  response =>
    answerOffer(String(body.sdp), JSON.parse(String(body.session))).then(
      ({ answer }) => replyWith(answer)(response),
      () => refuse(400, 'Invalid offer')(response),
    )

export const routes: Routes = {
  'POST /api/live/session': connect(sdp => json({ id: 'live_1', transport: { type: 'webrtc', sdp } })),
  'POST /api/realtime/session': connect(sdp => response => response.end(sdp)),
  'GET /api/live/usage': () => ({
    sessions: voiceService.peers.length,
    credits: voiceService.peers.length * 12,
    recent: voiceService.peers.map(({ status, createdAt }, id) => ({ id, status, createdAt, amount: -12 })),
  }),
  'GET /api/credits/history': () => [],
}

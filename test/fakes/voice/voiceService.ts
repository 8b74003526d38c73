/** The far end of a spoken conversation: a real WebRTC peer on loopback. It understands no speech; its owner says what was heard. */
import { randomUUID } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { createRequire } from 'node:module'
import type * as Werift from 'werift'
import type { Fields } from '../../../src/lib/base/json/fields'

export interface VoicePeer {
  session: Fields
  answer: string
  status: 'creating' | 'active' | 'settled'
  createdAt: string
  audioPackets: number
  received: Fields[]
  /** The window's answers to calls. */
  outputs: Fields[]
  acknowledgesClose: boolean
  /** Answers at once when the window asks for a response; the real service takes seconds. */
  responds: boolean
  say(words: string): void
  /** The model hands on these words of the person. Answers the window's result. */
  hear(command: string): Promise<Fields>
  hangUp(): void
  close(): Promise<void>
  /** Settles when the conversation is over, whoever ended it. */
  ended: Promise<unknown>
}

export const voiceService = {
  /** The oldest first. */
  peers: [] as VoicePeer[],
  onStart: (_: VoicePeer) => {},
  /** Says the answers of calls and the updates of tasks aloud. */
  speaksResults: false,
}

export async function answerOffer(offer: string, session: Fields): Promise<VoicePeer> {
  // Loaded late: it is large, and rarely needed.
  const { RTCPeerConnection }: typeof Werift = createRequire(import.meta.url)('werift')
  // A lite peer asks no STUN server, and only answers where it is called from.
  const connection = new RTCPeerConnection({
    iceLite: true,
    iceServers: [],
    iceUseIpv4: false,
    iceUseIpv6: false,
    iceAdditionalHostAddresses: ['127.0.0.1'],
    iceInterfaceAddresses: { udp4: '127.0.0.1' },
  })
  const isLive = session.model === 'gpt-live-1'
  let channel: Werift.RTCDataChannel | undefined
  let clock = 0
  /** Emits each output under its call's id. */
  const news = new EventEmitter()
  const send = (event: Fields) =>
    channel?.readyState === 'open' && channel.send(JSON.stringify({ event_id: randomUUID(), ...event }))

  function transcribe(side: 'input' | 'output', words: string): void {
    clock += 5000
    if (isLive)
      for (const delta of words.split(/(?= )/))
        send({ type: `session.${side}_transcript.delta`, delta, start_ms: clock, end_ms: ++clock })
    else {
      const type =
        side === 'input'
          ? 'conversation.item.input_audio_transcription.completed'
          : 'response.output_audio_transcript.done'
      send({ type, item_id: randomUUID(), transcript: words })
    }
  }

  /** Tells of a call twice, as the service does. */
  function respond(...output: Fields[]): void {
    const response = { id: randomUUID(), output }
    const tell = (event: Fields) =>
      send(isLive ? { type: 'response.event', delegation_id: 'd', event } : event)
    tell({ type: 'response.created', response: { id: response.id } })
    for (const item of output) tell({ type: 'response.output_item.done', response_id: response.id, item })
    tell({ type: isLive ? 'response.completed' : 'response.done', response })
  }

  const peer: VoicePeer = {
    session,
    answer: '',
    status: 'creating',
    createdAt: new Date().toISOString(),
    audioPackets: 0,
    received: [],
    outputs: [],
    acknowledgesClose: true,
    responds: true,
    say: words => transcribe('output', words),
    async hear(command) {
      transcribe('input', command)
      const [id, args] = [randomUUID(), JSON.stringify({ command })]
      respond({ type: 'function_call', call_id: id, name: 'run_agent_turn', arguments: args })
      return (await once(news, id))[0]
    },
    hangUp: () => channel?.close(),
    close: () => connection.close(),
    ended: once(news, 'ended'),
  }

  function receive(event: Fields & { item?: { call_id: string; output?: string } }): void {
    const output = event.item?.output && JSON.parse(event.item.output)
    peer.received.push(event)
    if (output) peer.outputs.push(output)
    const result = output?.answer ?? output?.error ?? event.content
    if (result && voiceService.speaksResults) peer.say(result)
    if (output) news.emit(event.item!.call_id, output)
    if (event.type === 'response.create' && peer.responds) respond()
    if (event.type === 'session.close' && peer.acknowledgesClose) send({ type: 'session.closed' })
  }

  connection.onTrack.subscribe(track => void track.onReceiveRtp.subscribe(() => void peer.audioPackets++))
  connection.onDataChannel.subscribe(opened => {
    channel = opened
    opened.onMessage.subscribe(data => receive(JSON.parse(String(data))))
    opened.stateChanged.subscribe(state => {
      if (state === 'closed') {
        peer.status = 'settled'
        news.emit('ended')
      }
      if (state !== 'open') return
      peer.status = 'active'
      send({ type: isLive ? 'session.started' : 'session.created' })
      voiceService.onStart(peer)
    })
  })
  await connection.setRemoteDescription({ type: 'offer', sdp: offer.replace(/^a=candidate:.*\r\n/gm, '') })
  await connection.setLocalDescription(await connection.createAnswer())
  peer.answer = connection.localDescription!.sdp
  voiceService.peers.push(peer)
  return peer
}

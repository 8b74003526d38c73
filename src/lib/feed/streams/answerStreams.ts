/** A member's answer, word by word: in a card's conversation (talk), or as a comment when called on by name (ask). */
import type { Fields } from '../../base/json/fields'
import { collapseSpaces } from '../../base/text/plainText'
import {
  answered,
  type FeedAnswer,
  type FeedFailure,
  failed,
  NO_MESSAGE,
  NOT_READY,
  tooLong,
} from '../answers'
import { readTalk } from '../cardActions'
import { safeCardId, safeMemberName, safeStreamId } from '../inputs'
import type { Operation } from '../operation'
import type { KeyedSource } from '../source'
import type { StreamedCommand } from '../tool/commandRunner'
import type { FeedTool } from '../tool/feedTool'
import { ANSWER_STOPPED, readAskLine, readTalkLine, type StreamEvent } from './lines'
import type { Listener } from './listener'

interface Stream {
  command: StreamedCommand
  windowId: number
  isCancelled: boolean
}

/** Pushes what a command prints. Settles with the last event, in case the output has none. */
type Relay = (stream: Stream, push: (event: StreamEvent) => void) => Promise<StreamEvent>

export function createAnswerStreams(tool: FeedTool, send: Operation) {
  const streams = new Map<string, Stream>()

  return {
    /** If the source can't stream, it gets the message as a whole. */
    async talkStream(source: KeyedSource, asked: Fields, listener: Listener): Promise<FeedAnswer> {
      const [talk, streamId] = [readTalk(asked), safeStreamId(asked.streamId)]
      if (!talk || !streamId) return NO_MESSAGE
      const able = await tool.ableTo('talkStream', source)
      if (able) return open(await tool.stream(able, 'talk', talk.command), streamId, listener, relayTalk)
      const answer = await send(source, asked)
      return answer.ok ? answered({ streaming: false, sent: answer.data }) : answer
    },

    async askStream(source: KeyedSource, asked: Fields, listener: Listener): Promise<FeedAnswer> {
      const [cardId, member] = [safeCardId(asked.cardId), safeMemberName(asked.member)]
      const [streamId, text, isIndependent] = [
        safeStreamId(asked.streamId),
        collapseSpaces(asked.text),
        asked.independent === true,
      ]
      if (!cardId || !member || !streamId) return failed(400)
      const able = await tool.ableTo('askAny', source)
      if (!able) return NOT_READY
      const { replyMax, independent } = await tool.abilities(able)
      if (text.length > replyMax) return tooLong('comment', replyMax)
      if (isIndependent && !independent) return NOT_READY
      const command = await tool.stream(able, 'talk', {
        flags: ['--member', member, isIndependent && '--independent'],
        words: text ? [cardId, text] : [cardId],
      })
      return open(command, streamId, listener, relayAsk)
    },

    cancelTalk: ({ streamId }: Fields) => answered({ cancelled: cancel(safeStreamId(streamId)) }),

    cancelOfWindow(id: number): void {
      for (const [streamId, { windowId }] of streams) if (windowId === id) cancel(streamId)
    },
  }

  function open(
    command: StreamedCommand | FeedFailure,
    streamId: string,
    listener: Listener,
    relay: Relay,
  ): FeedAnswer {
    if ('ok' in command) return command
    cancel(streamId)
    const stream = { command, windowId: listener.windowId, isCancelled: false }
    streams.set(streamId, stream)
    let hasEnded = false

    function push(event: StreamEvent): void {
      const holder = streams.get(streamId) ?? stream
      if (hasEnded || holder !== stream) return
      hasEnded = event.kind === 'done' || event.kind === 'error'
      if (hasEnded) streams.delete(streamId)
      listener.push({ streamId, ...event })
    }

    void relay(stream, push).then(push)
    return answered({ streaming: true })
  }

  function cancel(streamId: string): boolean {
    const stream = streams.get(streamId)
    if (!stream) return false
    stream.isCancelled = true
    void stream.command.end()
    return streams.delete(streamId)
  }
}

/** An error is held back until the exit: the tool may try another engine and still answer. */
const relayTalk: Relay = async (stream, push) => {
  let error: StreamEvent | undefined
  const exit = await stream.command.follow(line => {
    const event = readTalkLine(line)
    if (event?.kind === 'error') error = event
    else if (event) push(event)
  })
  if (error) return error
  if (exit === 0 || stream.isCancelled)
    return { kind: 'done', replyPending: false, message: null, card: null }
  return { kind: 'error', message: ANSWER_STOPPED }
}

const relayAsk: Relay = async ({ command }, push) => {
  await command.follow(line => {
    const event = readAskLine(line)
    if (event) push(event)
  })
  return { kind: 'error', status: 0, code: null, message: '' }
}

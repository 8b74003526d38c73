/** Members write new cards while the person watches. One round at a time for each project; it outlives its window. */
import type { FeedPingReason } from '../../../types'
import { MINUTE_MS } from '../../base/durations'
import type { Fields } from '../../base/json/fields'
import { answered, type FeedAnswer, failed } from '../answers'
import type { Heartbeat } from '../heartbeat'
import { safeStreamId } from '../inputs'
import type { OperationNeeds } from '../operation'
import type { KeyedSource } from '../source'
import { type OutOfMoney, readPing, reasonFor } from '../team'
import type { StreamedCommand } from '../tool/commandRunner'
import { readPingLine, type StreamEvent } from './lines'
import type { Listener } from './listener'

/** A member thinks for minutes. A tool that hangs would keep every later round out. */
const LONGEST_ROUND_MS = 20 * MINUTE_MS
const NOTHING_MORE = { kind: 'done', pinged: 0, reason: null }

interface Round {
  key: string
  /** Empty once the window has stopped listening. */
  streamId: string
  /**
   * Later requests, by stream: they missed earlier pieces, so they hear only the end. Each may stop the round.
   */
  later: Map<string, Listener>
  /** Set once its command runs. */
  stop?: () => void
}

export interface PingRoundsNeeds {
  heartbeat: Heartbeat
  /** Asked for automatic rounds only. */
  mayBegin: (source: KeyedSource) => Promise<boolean>
  outOfMoney: (source: KeyedSource, words: string[]) => Promise<OutOfMoney | undefined>
  plainPing: (source: KeyedSource, asked: Fields) => Promise<FeedAnswer>
}

export function createPingRounds(
  { tool, now, logTelemetry }: OperationNeeds,
  { heartbeat, mayBegin, outOfMoney, plainPing }: PingRoundsNeeds,
) {
  const rounds = new Map<string, Round>()
  /** A stopped command may still write a card until it has gone. */
  const leaving = new Map<string, Promise<void>>()

  return {
    async pingStream(source: KeyedSource, asked: Fields, listener: Listener): Promise<FeedAnswer> {
      const { automatic, words, ...ping } = readPing(asked)
      if (!automatic) heartbeat.endQuiet(source)
      else if (!(await mayBegin(source))) return answered({ streaming: false, pinged: 0, reason: null })
      const round: Round = { key: source.key, streamId: safeStreamId(asked.streamId), later: new Map() }
      if (!round.streamId) return failed(400)
      const running = rounds.get(source.key)
      if (running) {
        running.later.set(round.streamId, listener)
        return answered({ streaming: true, inFlight: true })
      }

      // Set before any waiting: two requests at once would start two rounds, and a clear would miss them.
      rounds.set(source.key, round)
      // A failed start would keep every later round out.
      const command = await start(source, ping.reason, words).catch(() => null)
      if (!isOpen(round)) {
        void command?.end()
        return answered({ streaming: false, pinged: 0, reason: null })
      }
      if (!command) {
        close(round, NOTHING_MORE)
        return pingPlainly(source, asked)
      }
      relay(round, command, listener, automatic)
      return answered({ streaming: true, inFlight: false })
    },

    isRoundOpen: ({ key }: KeyedSource): boolean => rounds.has(key),

    /** For a feed that is being cleared. Settles when nothing more is written. */
    async stopRound({ key }: KeyedSource): Promise<void> {
      const round = rounds.get(key)
      if (round) stop(round)
      await leaving.get(key)
    },

    cancelPing(asked: Fields) {
      const id = safeStreamId(asked.streamId)
      const round = [...rounds.values()].find(
        ({ streamId, later }) => id && (streamId === id || later.has(id)),
      )
      if (round?.streamId === id) round.streamId = ''
      round?.later.delete(id)
      if (round && asked.stop === true) stop(round)
      return answered({ cancelled: Boolean(round) })
    },
  }

  /** Null when the tool can't stream or be started, or must leave out somebody without money, as the plain ping does. */
  async function start(source: KeyedSource, asked: FeedPingReason, words: string[]) {
    const able = await tool.ableTo('pingStream', source)
    if (!able || (await outOfMoney(able, words))) return null
    const reason = await reasonFor(tool, able, asked)
    const command = await tool.stream(able, 'ping', { flags: ['--reason', reason], words })
    return 'ok' in command ? null : command
  }

  async function pingPlainly(source: KeyedSource, asked: Fields): Promise<FeedAnswer> {
    const answer = await plainPing(source, asked)
    if (!answer.ok) return answer
    return answered({ streaming: false, pinged: answer.data.pinged ?? 1, reason: answer.data.reason ?? null })
  }

  /** Reads to the end even when nobody listens, so that a full pipe never stalls the tool. */
  function relay(round: Round, command: StreamedCommand, listener: Listener, automatic: boolean): void {
    const startedAt = now()
    const seen = new Map<string, number>()
    const about = { local: true, automatic }
    logTelemetry('feed_round_started', { ...about, streamed: true, ok: true, members: 0 })

    function take(event: StreamEvent | null, cancelled = false): void {
      if (!event || !isOpen(round)) return
      seen.set(event.kind, (seen.get(event.kind) ?? 0) + 1)
      if (event.kind === 'error') logTelemetry('feed_member_failed', about)
      if (event.kind === 'done') {
        close(round, event)
        const ms = Math.max(0, now() - startedAt)
        logTelemetry('feed_round_ended', {
          ...about,
          ms,
          members: event.pinged,
          ...countsOf(seen),
          cancelled,
        })
      }
      if (round.streamId) listener.push({ streamId: round.streamId, ...event })
    }

    round.stop = () => {
      take(NOTHING_MORE, true)
      leaving.set(round.key, command.end())
    }
    const limit = setTimeout(round.stop, LONGEST_ROUND_MS).unref()
    void command
      .follow(line => take(readPingLine(line)))
      .then(() => {
        clearTimeout(limit)
        take(NOTHING_MORE)
      })
  }

  function isOpen(round: Round): boolean {
    return rounds.get(round.key) === round
  }

  /** A round whose command hasn't started yet ends here, and `pingStream` says so. */
  function stop(round: Round): void {
    if (round.stop) round.stop()
    else close(round, NOTHING_MORE)
  }

  /** Lets the next round begin, and tells the later listeners of the end. */
  function close(round: Round, event: StreamEvent): void {
    rounds.delete(round.key)
    for (const [streamId, { push }] of round.later) push({ streamId, ...event })
  }
}

function countsOf(seen: Map<string, number>) {
  const count = (kind: string) => seen.get(kind) ?? 0
  const [cards, changed] = [count('card_done'), count('card_changed')]
  return { writes: cards + changed, cards, changed, dropped: count('card_dropped'), failed: count('error') }
}

/**
 * The one voice of both lanes: an utterance at a time. It tells the listener when it speaks, and remembers what it
 * said, so that the application doesn't answer itself.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { briefly } from '../failures'
import { isListening, type LaneContext } from '../session'
import { ECHO_WINDOW_MS, isDuplicateSpeak, isSpokenEcho, type Utterance } from '../speechText'
import { audible } from './replies'
import { ANSWER_TIMEOUT_MS } from './warmClaude'

const WORDS_PER_MINUTE = '160'
/** More time than a character takes at that speed. */
const CHARACTER_MS = 100
const REVERB_MS = 1000
/** The window hears the person for about this long before it reports that. */
const BARGE_IN_LEAD_MS = 250
const FOLLOW_UP_MS = 10_000

interface Entry {
  text: string
  lane: 'fast' | 'deep'
  onStart?(at: string): void
}

export type Speaker = ReturnType<typeof createSpeaker>

export function createSpeaker({
  session,
  needs,
  timings,
  day,
  children,
  lasting,
  now,
  isoNow,
  emit,
  logEvent,
}: LaneContext) {
  let queue: Entry[] = []
  let isDraining = false
  let playing: { entry: Entry; child: ChildProcess } | undefined
  let intervals: { start: number; end: number }[] = []
  let recentSpoken: Utterance[] = []
  let interruptedAt = 0
  let followUpUntil = 0

  const writeSpeechGate = () =>
    day.write(session.folder.speechGate, `${JSON.stringify({ intervals, interruptedAt })}\n`)

  /** Returns whether the text was queued. */
  function speak(reply: string, lane: Entry['lane'], onStart?: Entry['onStart']): boolean {
    const text = audible(reply)
    if (!text || session.settings.preset === 'night') return false
    if (lane === 'deep' && playing?.entry.lane === 'fast' && isDuplicateSpeak(text, playing.entry.text))
      return false
    queue.push({ text, lane, onStart })
    if (!isDraining) void drain()
    return true
  }

  async function drain(): Promise<void> {
    isDraining = true
    for (let entry = queue.shift(); entry; entry = queue.shift()) if (isListening(session)) await play(entry)
    isDraining = false
  }

  async function play(entry: Entry): Promise<void> {
    const start = now()
    const interval = { start, end: start + ANSWER_TIMEOUT_MS }
    intervals = [...intervals.filter(({ end }) => start - end < ECHO_WINDOW_MS), interval]
    recentSpoken = [
      ...recentSpoken.filter(({ at }) => start - at < ECHO_WINDOW_MS),
      { text: entry.text, at: start },
    ]
    writeSpeechGate()
    try {
      const child = spawn(needs.machine.program('say'), ['-r', WORDS_PER_MINUTE, '--', entry.text], {
        env: needs.env,
        stdio: 'ignore',
        // If the Mac's sound hangs, `say` never ends, and nothing more would be spoken.
        timeout: timings.speechSlackMs + entry.text.length * CHARACTER_MS,
        killSignal: 'SIGKILL',
      })
      children.track(child)
      playing = { entry, child }
      lasting.speechId++
      entry.onStart?.(isoNow())
      emit()
      await once(child, 'close')
      // After a barge-in the interval has ended already.
      if (playing) interval.end = now() + REVERB_MS
    } catch (error) {
      // An open interval would keep the listener deaf.
      interval.end = start
      logEvent('speak_error', { ok: false, message: briefly(error) })
    }
    playing = undefined
    if (session.state !== 'idle') writeSpeechGate()
    emit()
  }

  return {
    speak,
    writeSpeechGate,
    isSpeaking: () => playing !== undefined,
    isEcho: (heard: string) => isSpokenEcho(heard, recentSpoken, now()),

    /**
     * Stops speaking when the person talks over the answer. What they say next is a request even without a wake word.
     */
    cutOff(): void {
      interruptedAt = now() - BARGE_IN_LEAD_MS
      followUpUntil = now() + FOLLOW_UP_MS
      queue = []
      playing?.child.kill('SIGTERM')
      playing = undefined
      for (const interval of intervals) interval.end = Math.min(interval.end, interruptedAt)
      writeSpeechGate()
    },

    /** False for a line spoken before the barge-in and only transcribed after it. */
    isFollowUp: (stamp: string | null): boolean =>
      now() < followUpUntil && (!stamp || Date.parse(stamp) >= interruptedAt - 1000),

    endFollowUp(): void {
      followUpUntil = 0
    },
  }
}

/**
 * A slower, stronger model that thinks about what was heard: on a cadence, and after every fast answer. Whatever it
 * decides, a routine tick never speaks and never queues work.
 */
import { randomUUID } from 'node:crypto'
import { type Fields, textOf } from '../../../base/json/fields'
import type { CloudLane } from '../answering/cloudLane'
import type { FastAnswerNeeds } from '../answering/fastAnswer'
import { sayable } from '../answering/replies'
import type { Speaker } from '../answering/speaker'
import { stateForPrompt } from '../day/dayState'
import type { IdeasFile } from '../day/ideasFile'
import { briefly } from '../failures'
import type { JobsLane } from '../jobsLane'
import { readTranscriptEnd } from '../listening/tail'
import type { Music } from '../music/music'
import { buildDeepPrompt } from '../prompts'
import { type Decision, isListening, type LaneContext, watchReply } from '../session'
import { isDuplicateSpeak, spokenText } from '../speechText'
import { type DeepDecision, parseDeepOutput, runDeepEngineCall } from './deepEngine'
import { createRests } from './rests'

const DEEP_TRANSCRIPT_MAX_CHARS = 24_000

export interface Tick {
  trigger: 'wake' | 'cadence'
  /** Without a wake word: the judge took the line for a request, but it may come from a television. */
  isGuess?: boolean
  fastReply?: string
  /** The fast lane said "One sec." and the person is waiting. */
  needsContext?: boolean
  screen?: string
  /** Set when the wake line asked for work. */
  work?: Decision
}

export interface DeepLaneNeeds {
  speaker: Speaker
  cloud: CloudLane
  music: Music
  ideas: IdeasFile
  jobs: JobsLane
  offer: FastAnswerNeeds['offer']
}

export interface DeepLane {
  start(): void
  stop(): void
  /** One tick runs, and at most one waits. */
  requestTick(tick: Tick): void
  dropWaiting(): void
  isRunning(): boolean
}

export function createDeepLane(context: LaneContext, lanes: DeepLaneNeeds): DeepLane {
  const { session, needs, timings, day, children, now, isoNow, emit, logEvent } = context
  const { speaker, cloud, music, ideas, jobs, offer } = lanes
  let timer: NodeJS.Timeout | undefined
  let isRunning = false
  let waiting: Tick | undefined
  let linesThoughtAbout = 0
  const rests = createRests(timings.deepCadenceMs ?? session.settings.deep.cadenceMs, now)

  function requestTick(tick: Tick): void {
    if (!session.settings.deep.isEnabled || session.isCaptureOnly || !isListening(session)) return
    if (tick.trigger === 'wake' && !tick.isGuess) rests.end()
    if (isRoutine(tick) && !rests.areOver()) return
    if (isRunning) {
      // A routine tick never replaces a waiting request: it can't queue work, so that would be lost.
      if (!waiting || isRoutine(waiting) || !isRoutine(tick)) waiting = tick
      return
    }
    isRunning = true
    void runTick(tick)
      .catch(error => logEvent('deep_tick', { ok: false, trigger: tick.trigger, message: briefly(error) }))
      .finally(() => {
        const next = waiting
        isRunning = false
        waiting = undefined
        if (next) requestTick(next)
        if (isListening(session)) emit()
      })
  }

  async function runTick(tick: Tick): Promise<void> {
    const { trigger, needsContext, isGuess } = tick
    const isUnasked = trigger === 'cadence' || isGuess === true
    const { engine } = session.settings.deep
    const [startedMs, isOvertaken] = [now(), watchReply(session)]
    const isStale = () => isOvertaken() || !isListening(session)
    const memory = day.state.lanes.deep
    const prompt = buildDeepPrompt({
      ...tick,
      stateJson: stateForPrompt(day.state, session.startedAt),
      fastReply: tick.fastReply || day.state.lanes.fast.lastSaid,
      transcript: await readTranscriptEnd(session.folder.live, DEEP_TRANSCRIPT_MAX_CHARS),
    })
    if (isStale() || session.isCaptureOnly) return

    let decision: DeepDecision
    try {
      decision = parseDeepOutput(await think(prompt, isStale))
    } catch (error) {
      if (isUnasked) rests.after({ isNews: false })
      if (isOvertaken() || (engine === 'nuvro' && cloud.handleAccessError(error))) return
      memory.lastError = briefly(error)
      day.save()
      logEvent('deep_tick', { ok: false, trigger, engine, ms: now() - startedMs })
      if (needsContext) apologize()
      return
    }
    if (isStale()) return

    const known = day.state.ideas.map(({ title }) => title)
    const done = [decision.music !== null && (await playMusic(decision.music, isStale))]
    if (isStale()) return
    done.push(ideas.applyDeepIdeas(decision.ideas))
    if (tick.work && decision.jobs.length > 0)
      done.push(jobs.queueDeepJobs(decision.jobs, tick.work).length > 0)
    const spoke = needsContext === true && speak(decision.speak)
    if (needsContext && !spoke) apologize()

    const isNews = done[0] || day.state.ideas.some(({ title }) => !known.includes(title))
    if (isUnasked) rests.after({ isNews })
    Object.assign(memory, { lastTickAt: isoNow(), ticks: memory.ticks + 1, lastError: '' })
    linesThoughtAbout = session.linesHeard
    day.save()
    const actions = done.filter(Boolean).length
    logEvent('deep_tick', { ok: true, trigger, engine, ms: now() - startedMs, actions, spoke })
  }

  async function think(prompt: string, isStale: () => boolean): Promise<string> {
    const { deep: settings } = session.settings
    const { engine, model, effort } = settings
    if (needs.deepThinkWith) return needs.deepThinkWith(prompt, { engine, model, effort })
    if (engine === 'nuvro') return cloud.ask(prompt, { model, maxOutputTokens: 1200 })
    const program = await (engine === 'codex' ? needs.resolveCodexBin() : needs.resolveClaudeBin())
    if (isStale()) return ''
    return runDeepEngineCall({
      program,
      settings,
      prompt,
      cwd: session.folder.dir,
      runCapture: children.runCapture,
    })
  }

  async function playMusic(asked: Fields, isStale: () => boolean): Promise<boolean> {
    const wish = { action: textOf(asked.action), query: textOf(asked.query) }
    if (!music.isNew(wish)) return false
    const isDone = await music.runAndRemember(wish, { isStale, errorEvent: 'deep_music_error' })
    if (isDone) music.markDone(wish)
    return isDone
  }

  function speak(text: string): boolean {
    const { fast, deep } = day.state.lanes
    const isSaid = [fast.lastSaid, deep.lastSaid].some(said => isDuplicateSpeak(text, said))
    if (session.isAnswering || isSaid || session.settings.wakePattern.test(text)) return false
    if (!speaker.speak(text, 'deep')) return false
    const [at, heard] = [isoNow(), session.recentLines.map(spokenText)]
    Object.assign(deep, { lastSaid: text, lastSaidAt: at })
    offer({
      id: randomUUID(),
      kind: 'spoken-answer',
      line: heard.at(-1) ?? '',
      previous_lines: heard.slice(-3, -1),
      probability: null,
      label: text,
      at,
    })
    return true
  }

  const apologize = () =>
    speaker.speak(sayable("I couldn't check that right now.", session.settings.wakePattern), 'deep')

  return {
    requestTick,
    isRunning: () => isRunning,

    start() {
      const { isEnabled, engine, model, cadenceMs } = session.settings.deep
      Object.assign(day.state.lanes.deep, { engine, model })
      // Silence costs nothing, and a failed tick is retried.
      const onCadence = () => session.linesHeard > linesThoughtAbout && requestTick({ trigger: 'cadence' })
      if (isEnabled) timer = setInterval(onCadence, timings.deepCadenceMs ?? cadenceMs)
    },

    stop: () => clearInterval(timer),

    dropWaiting() {
      waiting = undefined
    },
  }
}

/** Nobody waits for a routine tick. */
const isRoutine = ({ trigger, isGuess, needsContext, work }: Tick) =>
  trigger === 'cadence' || (isGuess === true && !needsContext && !work)

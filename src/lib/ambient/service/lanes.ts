/** The lanes of one session, handed to each other, and the few things that concern them all. */
import { mkdir } from 'node:fs/promises'
import type { Fields } from '../../base/json/fields'
import { createCloudLane } from './answering/cloudLane'
import { createFastAnswer, type FastAnswerNeeds } from './answering/fastAnswer'
import { createPrivateLane } from './answering/privateLane'
import { createQuestions } from './answering/questions'
import { createSpeaker } from './answering/speaker'
import { createAmbientWarmClaude } from './answering/warmClaude'
import type { Interruption, NewOutcomeItem } from './contract'
import { createIdeasFile } from './day/ideasFile'
import { createDeepLane } from './deep/deepLane'
import { briefly } from './failures'
import type { JobsLane } from './jobsLane'
import { createJudgedActions } from './judge/actions'
import { createJudgeLane } from './judge/judgeLane'
import { createScreenReader } from './judge/screen'
import { createLineDispatcher } from './listening/lines'
import { createListener } from './listening/listener'
import { checkAmbientPythonRuntime } from './listening/readiness'
import { createTail } from './listening/tail'
import { createMusic } from './music/music'
import { createNight } from './music/night'
import { isListening, isOver, type LaneContext } from './session'
import { isOpenAmbient } from './settings'

export type Lanes = ReturnType<typeof createLanes>

/** Nothing runs before `open`. */
export function createLanes(context: LaneContext, jobs: JobsLane, onGiveUp: (reason: string) => void) {
  const { session, needs, day, children, lasting, isoNow, emit, log, logEvent, register } = context
  const answerItems: NewOutcomeItem[] = []
  let monitorError: string | null = null

  const offer: FastAnswerNeeds['offer'] = item => {
    answerItems.push({ ...item, sessionAt: session.startedAt })
    register(item)
  }

  function record(judgment: Fields): void {
    const entry = { at: isoNow(), ...judgment, ...(needs.judgeDryRun && { dry_run: true }) }
    day.append(session.folder.judgments, entry)
    try {
      needs.onJudgment?.(entry)
    } catch {
      // A failing observer changes nothing.
    }
  }

  const speaker = createSpeaker(context)
  const cloud = createCloudLane(context, speaker)
  const privateLane = createPrivateLane(context)
  const warm = createAmbientWarmClaude({
    resolveBin: needs.resolveClaudeBin,
    env: needs.env,
    model: needs.answerModel,
    onChild: children.track,
  })
  const music = createMusic(context)
  const night = createNight(context, music)
  const ideas = createIdeasFile(context)
  const deep = createDeepLane(context, { speaker, cloud, music, ideas, jobs, offer })
  const fast = createFastAnswer(context, { speaker, warm, cloud, privateLane, deep, offer })
  const lookAtScreen = createScreenReader(context)
  const questions = createQuestions(context, { answer: fast.answer, lookAtScreen })
  const actions = createJudgedActions(context, { music, jobs, record })
  const judge = createJudgeLane(context, { actions, questions, lookAtScreen, record })
  const lines = createLineDispatcher(context, { speaker, questions, judge, privateLane, night })
  const listener = createListener(context, { onLost: () => tail.markRecovering(), onGiveUp })
  const tail = createTail(context, {
    onLine: lines.onLiveLine,
    listenerPid: (): number | null => listener.pid(),
  })

  /** Does everything slow or likely to fail before the microphone opens. A stop meanwhile wins. */
  async function open(): Promise<void> {
    const { folder, settings } = session
    const startedAt = isoNow()
    const probe = async (command: string, args: string[]) =>
      isOver(session) || children.runCapture(command, args, { timeoutMs: 30_000 })
    const steps = [
      () => checkAmbientPythonRuntime({ run: probe, arch: needs.machine.arch }),
      () => needs.listenerScript || Promise.reject(new Error('night listener script is not configured')),
      () => settings.privateMode && privateLane.open(),
      () => mkdir(folder.dir, { recursive: true, mode: settings.privateMode ? 0o700 : 0o777 }),
      () => day.load(folder, () => !isOver(session), startedAt),
      tail.skipToEnd,
      listener.forgetHealth,
    ]
    for (const step of steps) {
      if (!isOver(session)) await step()
    }
    if (isOver(session)) return

    speaker.writeSpeechGate()
    listener.launch()
    session.startedAt = startedAt
    session.state = 'listening'
    if (settings.preset === 'ambient' && settings.fastEngine === 'claude' && !needs.answerWith)
      warm.start().catch(error => logEvent('warm_start_error', { ok: false, message: briefly(error) }))
    tail.start()
    if (isOpenAmbient(settings)) jobs.start(session)
    deep.start()
    void night.start()
    day.save()
  }

  /** Ends every timer and every program but the listener. */
  function halt(): void {
    tail.stop()
    questions.abandon()
    deep.stop()
    night.stop()
    warm.stop()
    needs.nuvro?.stop()
    children.killAll()
  }

  /** Called after the listener has gone, so that the very last words become a card too. */
  async function closeMind(): Promise<void> {
    if (session.settings.privateMode && session.startedAt) await tail.readRest()
    await privateLane.close()
  }

  function interruption({ action, speechId }: Interruption): void {
    if (action === 'ready' || action === 'unavailable') {
      lasting.isMonitorReady = action === 'ready'
      monitorError = action === 'ready' ? null : 'Voice interruption unavailable. Check microphone access.'
    } else if (isListening(session) && speaker.isSpeaking() && speechId === lasting.speechId) {
      // First, so that failures caused by the following steps aren't spoken.
      session.replyEpoch++
      deep.dropWaiting()
      questions.abandon()
      warm.stop()
      speaker.cutOff()
      logEvent('speech_interrupted', { ok: true })
    } else return
    emit()
  }

  return {
    ...{ session, log, logEvent, open, halt, closeMind, interruption },
    ...{ listener, tail, lines, speaker, cloud, privateLane, fast, deep, night, ideas, judge, actions },
    answerItems,
    monitorError: () => monitorError,
  }
}

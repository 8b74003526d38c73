/** How windows start, stop, watch and judge listening in the background. They get no errors thrown. */
import type { MainBridge } from '../../../bridge/main'
import type { AmbientLearning } from '../../lib/ambient/learning/learningStore'
import type { NightModeService, StartOptions } from '../../lib/ambient/service/contract'
import { SYSTEM_DEFAULT_MIC } from '../../lib/ambient/service/listening/microphones'
import type { AmbientDaily } from '../../lib/ambient/tuning/dailyRun'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import { messageOf } from '../../lib/base/errors'
import type { PageMessage } from '../../lib/security/pages'
import type { NightModeStatus } from '../../types'

const IDLE_REFRESH_MS = 15_000

export interface AmbientNeeds {
  bridge: MainBridge
  isTrustedSender(message: PageMessage): boolean
  /** Sent to every window. */
  push(status: NightModeStatus): void
  /** Called once, by the first request that needs the service. */
  buildService(onStatus: (status: NightModeStatus) => void): Promise<NightModeService>
  learning(): Promise<Pick<AmbientLearning, 'itemsFor' | 'tap' | 'missed' | 'setWakeWords'>>
  daily(): Promise<Pick<AmbientDaily, 'pause' | 'resume' | 'maybeRun' | 'cardLine'>>
  safeTaskCaptureProjectPathAsync(path: unknown): Promise<string | null>
  approveReadPath(path: string): Promise<void>
  now?: () => number
}

export function ambientFeature(needs: AmbientNeeds) {
  const { bridge, learning, daily, now = Date.now } = needs
  const inOrder = createKeyedQueue()
  let building: Promise<NightModeService> | undefined
  let built: NightModeService | undefined
  let idleRefreshMs = 0
  let stops = 0

  const getNightModeService = () =>
    (building ??= needs.buildService(broadcastNightModeStatus).then(service => (built = service)))

  const broadcastNightModeStatus = (status: NightModeStatus) =>
    void ignoreFailure(async () => needs.push(await withAmbientProgress(status)))

  /** In call order, as a window believes the latest status. */
  const withAmbientProgress = <Status extends NightModeStatus>(status: Status): Promise<Status> =>
    inOrder('', async () => {
      const { date, startedAt } = status
      if (!date || !startedAt) return status
      // Even without the line, the status must say that the microphone is on.
      const progressLine = await daily()
        .then(run => run.cardLine(date, startedAt))
        .catch(() => '')
      return { ...status, progressLine }
    })

  /** The run itself decides whether it is due, and records its failures. */
  const runDaily = () => void ignoreFailure(async () => (await daily()).maybeRun())

  async function start(options: StartOptions): Promise<NightModeStatus> {
    const stopsBefore = stops
    const run = await daily()
    try {
      await run.pause()
      const projectPath = await needs.safeTaskCaptureProjectPathAsync(options.projectPath)
      const service = await getNightModeService()
      // The pause can take minutes. After a stop meanwhile, the microphone must not go on.
      if (stops !== stopsBefore) return await withAmbientProgress(service.status())
      const started = await service.start({ ...options, projectPath })
      if (started.state !== 'listening') return await withAmbientProgress(started)
      const { wakeWords = [], livePath, privateMode } = started
      // Listening goes on even if these can't be saved.
      await Promise.allSettled([
        learning().then(store => store.setWakeWords(wakeWords)),
        livePath && !privateMode && needs.approveReadPath(livePath),
      ])
      return await withAmbientProgress({ ...started, ...service.status() })
    } finally {
      run.resume()
      runDaily()
    }
  }

  async function stop(reason: string): Promise<NightModeStatus> {
    stops++
    const stopped = await (await getNightModeService()).stop({ reason })
    runDaily()
    return withAmbientProgress(stopped)
  }

  async function status(): Promise<NightModeStatus> {
    const service = await getNightModeService()
    const current = service.status()
    // Jobs of earlier sessions go on reporting while nobody listens.
    if (current.state === 'idle' && now() - idleRefreshMs > IDLE_REFRESH_MS) {
      idleRefreshMs = now()
      ignoreFailure(() => service.refreshJobs({ minAgeMs: IDLE_REFRESH_MS }))
    }
    return withAmbientProgress(current)
  }

  const trusted =
    <Payload, Answer>(answer: (payload: Payload) => Promise<Answer>) =>
    async (payload: Payload, from: PageMessage) =>
      needs.isTrustedSender(from) ? answer(payload) : (refuse('untrusted sender') as Answer)

  const ofService = <Payload, Answer>(
    work: (service: NightModeService, payload: Payload) => Answer | Promise<Answer>,
  ) => trusted(async (payload: Payload) => work(await getNightModeService(), payload))

  bridge.handle(
    'nightModeStart',
    trusted(options =>
      start(options ?? {}).catch(error => ({
        ...refuse(messageOf(error, 'ambient mode start failed')),
        state: 'idle' as const,
      })),
    ),
  )
  bridge.handle(
    'nightModeStop',
    trusted(() =>
      stop('user').catch(error => ({
        ...refuse(messageOf(error, 'ambient mode stop failed')),
        state: built?.status().state ?? 'idle',
      })),
    ),
  )
  bridge.handle('nightModeStatus', trusted(status))
  bridge.handle(
    'nightModeInterruption',
    ofService((service, news) => withAmbientProgress(service.interruption(news))),
  )
  bridge.handle(
    'nightModeApproveJob',
    ofService(async (service, id) => withAmbientProgress(await service.approveJob(id))),
  )
  bridge.handle(
    'nightModeUndo',
    ofService((service, id) => answerOrRefuse(() => service.undoAutoAction(id), 'ambient undo failed')),
  )
  bridge.handle(
    'nightModeListMics',
    ofService(service =>
      service.listMics().catch(error => ({ ...refuse(messageOf(error)), mics: [SYSTEM_DEFAULT_MIC] })),
    ),
  )

  const ofLearning = <Payload, Answer>(
    work: (store: Awaited<ReturnType<typeof learning>>, payload: Payload) => Promise<Answer>,
  ) =>
    trusted((payload: Payload) =>
      answerOrRefuse(async () => ({ ok: true, ...(await work(await learning(), payload)) })),
    )

  bridge.handle(
    'ambientOutcomeItems',
    ofLearning(async (store, date) => ({ items: await store.itemsFor(asText(date)) })),
  )
  bridge.handle(
    'ambientOutcomeTap',
    ofLearning(async (store, outcome) => {
      const answer = await store.tap(asText(outcome?.date), asText(outcome?.id), asText(outcome?.tap))
      await built?.refreshReview()
      return answer
    }),
  )
  bridge.handle(
    'ambientOutcomeMissed',
    ofLearning(async (store, missed) =>
      store.missed(asText(missed?.date), asText(missed?.sessionAt), missed?.text, missed?.previousLines),
    ),
  )

  return {
    runDaily,
    isActive: (): boolean => !!built && built.status().state !== 'idle',

    /**
     * After its last window closes, the application keeps running on a Mac, but nothing would show that the microphone
     * is on, or switch it off. After a sign-out listening would overhear the next person, and answer them on their
     * account.
     */
    endListening(reason: 'window_closed' | 'signed_out'): void {
      if (built) ignoreFailure(() => stop(reason))
      else stops++
    },

    async shutdown(): Promise<void> {
      stops++
      await built?.shutdown()
    },
  }
}

const asText = (value: unknown) => String(value ?? '')

/**
 * The ambient service: listens in the background, answers aloud, and acts on what it hears. It lives as long as the
 * application and leads one session at a time from `starting` to `idle`; the work is done in that session's lanes.
 */
import type { AmbientReview, NightModeStatus } from '../../../types'
import { messageOf } from '../../base/errors'
import { createChildren } from './children'
import type { NightModeNeeds, NightModeService, StartOptions, StopOptions } from './contract'
import { dayFolder, nightDateKey } from './day/dayFolder'
import { createDayStore } from './day/dayStore'
import { migrateLegacyRoot } from './day/legacyRoot'
import { briefly } from './failures'
import { createLanes, type Lanes } from './lanes'
import { listMicrophones } from './listening/microphones'
import { isOver, type LaneContext, type Lasting, newSession } from './session'
import { sessionLog } from './sessionLog'
import { asksForLocalClaude, DEFAULT_TIMINGS, readSettings } from './settings'
import { snapshot } from './status'

export function createNightModeService(needs: NightModeNeeds): NightModeService {
  const { nightRoot, learning, now = Date.now } = needs
  const lasting: Lasting = { speechId: 0, autoActionCount: 0, isMonitorReady: false }
  const day = createDayStore(needs.queueFileOperation, now)
  const migrated = migrateLegacyRoot(needs.legacyRoot, nightRoot)
  const jobs = needs.createJobs({
    session: () => lanes.session,
    day,
    emit,
    log: (kind, fields) => sessionLog(needs.log, lanes.session.settings.privateMode)(kind, fields),
  })
  let lanes: Lanes = newLanes('idle', {})
  /** The result of the latest stop. */
  let stopped: ReturnType<NightModeService['stop']> | undefined
  let review: AmbientReview | null = null
  let reviewReads = 0

  const status = (): NightModeStatus => snapshot({ lanes, day, lasting, review, savedJobs: jobs.savedJobs() })

  function emit(): void {
    try {
      needs.onStatus(status())
    } catch {
      // A window that can't be reached asks for the status itself.
    }
  }

  function newLanes(state: 'idle' | 'starting', options: StartOptions): Lanes {
    const settings = readSettings(options)
    const session = newSession(state, settings, dayFolder(nightRoot, nightDateKey(now()), settings))
    const log = sessionLog(needs.log, settings.privateMode)
    const logEvent: LaneContext['logEvent'] = (event, fields) => log('night_mode', { event, ...fields })

    const register: LaneContext['register'] = async item => {
      if (settings.privateMode) return
      try {
        // Filed under the card's day even past midnight, as a tap looks for it there.
        await learning.register(session.folder.date, { ...item, sessionAt: session.startedAt })
      } catch (error) {
        logEvent('register_error', { ok: false, message: briefly(error) })
      }
    }

    const context: LaneContext = {
      ...{ session, needs, day, lasting, now, emit, log, logEvent, register },
      timings: { ...DEFAULT_TIMINGS, ...needs.timings },
      children: createChildren(needs.env),
      isoNow: () => new Date(now()).toISOString(),
    }
    return createLanes(context, jobs, reason => void stop({ reason, fast: true }))
  }

  async function start(options: StartOptions = {}): Promise<NightModeStatus> {
    const { state } = lanes.session
    if (state === 'stopping') return { ok: false, state, error: 'ambient mode is stopping' }
    if (state !== 'idle') return { ...status(), already: true }
    lanes = newLanes('starting', options)
    const { session, open, logEvent } = lanes
    try {
      emit()
      if (asksForLocalClaude(options)) {
        const isClaudeReady = await needs.localClaudeReady().catch(() => false)
        session.settings = readSettings(options, { isClaudeReady })
      }
      await migrated
      await open()
      if (isOver(session)) return status()
    } catch (error) {
      return isOver(session) ? status() : failStart(error)
    }
    logEvent('start', { ok: true })
    void refreshReview()
    emit()
    return status()
  }

  async function failStart(error: unknown): Promise<NightModeStatus> {
    const { session, log, logEvent } = lanes
    if (session.settings.privateMode) log('mind_start', { ok: false })
    else logEvent('start', { ok: false, message: briefly(error) })
    stopped = windDown({ fast: true }, async () => {}).then(status)
    // Only who asked is told: a status with the error would tell it in every window until the next start.
    return { ...(await stopped), ok: false, error: messageOf(error) }
  }

  async function stop({ reason = 'stop', fast = false }: StopOptions = {}) {
    const { session, ideas: ideasFile, logEvent } = lanes
    if (session.state === 'idle') return status()
    if (session.state !== 'stopping')
      stopped = windDown({ fast }, async () => {
        const ideas = await ideasFile.writeIdeasFile({ fast, reason })
        logEvent('stop', { ok: !ideas.error, reason })
        return ideas
      }).then(ideas => ({ ...status(), ideas }))
    return stopped!
  }

  /** Takes the session through `stopping` to `idle`. `lastWork` runs once the microphone is off. */
  async function windDown<Outcome>(
    { fast }: StopOptions,
    lastWork: () => Promise<Outcome>,
  ): Promise<Outcome> {
    const { session, halt, listener, closeMind } = lanes
    session.state = 'stopping'
    const listenerGone = listener.stop({ fast })
    halt()
    jobs.stop(session)
    emit()
    await listenerGone
    const outcome = await lastWork()
    await closeMind()
    await day.written()
    session.state = 'idle'
    emit()
    return outcome
  }

  function shutdown(): Promise<void> | undefined {
    const { session, halt, listener, ideas, closeMind } = lanes
    const { state } = session
    jobs.close()
    if (state === 'idle') return undefined
    session.state = 'idle'
    ideas.giveUpSummary()
    halt()
    return listener.quit().then(async () => {
      if (state === 'stopping') await stopped
      else await Promise.all([ideas.writeAtQuit(), closeMind()])
      await day.written()
    })
  }

  async function refreshReview(): Promise<AmbientReview | null> {
    const { settings, startedAt } = lanes.session
    const read = ++reviewReads
    try {
      const pending = settings.privateMode ? null : await learning.pendingReview(startedAt)
      if (read === reviewReads && (review || pending)) {
        review = pending
        emit()
      }
    } catch {
      // If the review can't be read, the last one stays.
    }
    return review
  }

  void migrated.then(refreshReview)

  return {
    start,
    stop,
    shutdown,
    status,
    refreshReview,
    listMics: async () => ({ ok: true, mics: await listMicrophones(needs.env) }),
    writeIdeasFile: options => lanes.ideas.writeIdeasFile(options),
    undoAutoAction: id => lanes.actions.undo(id),
    refreshJobs: options => jobs.refreshJobs(options),

    interruption(payload) {
      lanes.interruption(payload ?? {})
      return status()
    },

    async approveJob(id) {
      const { ok, error } = await jobs.approveJob(id)
      return error ? { ok, state: lanes.session.state, error } : { ...status(), ok }
    },
  }
}

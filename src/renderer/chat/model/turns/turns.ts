/**
 * A turn, from the person's message to the saved reply. The question is in the chat and on the disk at once; a draft
 * follows the reply while it grows.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import { sleep } from '../../../../lib/base/async/sleep'
import { messageOf } from '../../../../lib/base/errors'
import { withEntry, withMember, without, withoutMember } from '../../../../lib/base/records'
import { SESSION_LOST, STOPPED_BY_USER } from '../../../../lib/chat/sharedTexts'
import type { Attachment, Message, Project, TarquenEvent } from '../../../../types'
import { engineDisplayLabel } from '../../../engines/engineNames'
import { type ChatState, type EngineDefaults, type SendOptions, withEngine, withMessages } from '../chatState'
import type { ChatWindows } from '../chatWindows'
import { engineFailureText } from '../engineFailureText'
import type { ChatNeighbours } from '../neighbours'
import { isPlanMode } from '../planMode'
import { isUnnamed, type Threads, titleFromMessages } from '../threads'
import { type ChatStreams, PATIENCE_MS } from './chatStreams'
import { hasPlanMode, startLane } from './lanes'
import { withLeftOutMarked } from './leftOut'
import type { ReplyFrames } from './replyFrames'
import { createTurn, readableHistory, type Turn, type TurnStart } from './turn'
import type { TurnDrafts } from './turnDrafts'

/** An engine may still be ending the turn that was stopped before. */
const BUSY_ENGINE = /already running a turn/i
const BUSY_PATIENCE_MS = 15_000
const BUSY_PAUSE_MS = 500

export type StopSource = 'user' | 'superseded' | 'new_chat' | 'system'

export interface TurnsNeeds {
  state: StoreApi<ChatState>
  frames: ReplyFrames
  bridge: Pick<Bridge, 'prepareAttachments' | 'abortChat' | 'notifyTurnDone'>
  windows: Pick<ChatWindows, 'ask'>
  streams: ChatStreams
  threads: Threads
  turnDrafts: TurnDrafts
  neighbours: ChatNeighbours
  fitToModel: (engine: EngineDefaults) => EngineDefaults
  engineDefaults: () => EngineDefaults
  findProject: (projectId: string) => Project | undefined
  givenNameOf: (projectId: string, threadId: string) => string | undefined
  /** The chat is free for its next turn. */
  onEnd: (threadId: string) => void
  now: () => number
}

export type Turns = ReturnType<typeof createTurns>

export function createTurns(needs: TurnsNeeds) {
  const { state, frames, bridge, windows, streams, threads, turnDrafts, neighbours, now } = needs
  const running = new Map<string, Turn>()

  /** Must be called before the first `await`. */
  function reserve(threadId: string): void {
    state.setState(({ runningThreads, runStarts }) => ({
      runningThreads: withMember(runningThreads, threadId),
      runStarts: { ...runStarts, [threadId]: now() },
    }))
  }

  function release(threadId: string): void {
    state.setState(known => ({
      runningThreads: withoutMember(known.runningThreads, threadId),
      stoppingThreads: withoutMember(known.stoppingThreads, threadId),
      runStarts: without(known.runStarts, threadId),
      requestIdByThread: without(known.requestIdByThread, threadId),
    }))
  }

  /** Runs a turn in a chat that is reserved and loaded. Rejects when nothing has reached an engine. */
  async function run(start: TurnStart): Promise<string> {
    const turn = createTurn(start, state.getState(), needs.engineDefaults(), needs, now)
    open(turn)
    let failure: string | undefined
    try {
      const left = new Promise<void>(resolve => {
        turn.leave = resolve
      })
      await Promise.race([stream(turn, start.attachments), left])
    } catch (error) {
      // When a reply is redone, its question must stay.
      if (!turn.requestId && !start.options.redo) {
        takeBack(turn)
        throw error
      }
      failure = sentenceOf(error, engineDisplayLabel(turn.engine.backend))
    }
    return complete(turn, failure)
  }

  function open(turn: Turn): void {
    const { projectId, threadId, history, question, reply, engine, context, options, startedAt } = turn
    running.set(threadId, turn)
    state.setState(known => ({
      messagesByThread: {
        ...known.messagesByThread,
        [threadId]: options.redo
          ? ensureKeepPostedAssistant(known.messagesByThread[threadId] ?? [], question, reply.message)
          : [...history, question, ...(options.preface ?? []), reply.message],
      },
      contextByThread: withEntry(known.contextByThread, threadId, context),
      unattendedQuestionByThread: withEntry(
        known.unattendedQuestionByThread,
        threadId,
        options.isUnattended ? question.id : undefined,
      ),
      // Another engine knows nothing of the session.
      sessionByThread:
        (known.backendByThread[threadId] ?? engine.backend) === engine.backend
          ? known.sessionByThread
          : { ...known.sessionByThread, [threadId]: null },
      ...withEngine(known, threadId, engine),
    }))
    const title = threads.titleOf(projectId, threadId)
    // Engines and the project's files learn what a chat is called, so an engine's chat can't keep a private title.
    const isPrivate = title === titleFromMessages(history.filter(({ staysOnDevice }) => staysOnDevice))
    const named = titleFromMessages([...readableHistory(turn), question])
    threads.noteSummary(projectId, {
      id: threadId,
      title: options.threadTitle ?? (isUnnamed(title) || isPrivate ? named : title),
      updatedAt: startedAt,
    })
    turnDrafts.follow(turn)
    // From now on the question outlives this page. The chat itself shows a failed save.
    threads.persistThread(projectId, threadId).catch(() => {})
    quietly(() => options.onAsked?.())
  }

  /** Adds the files' texts, and gives pictures a form that every engine can read. */
  async function prepared(turn: Turn, attachments: Attachment[]): Promise<Attachment[]> {
    if (attachments.length === 0) return attachments
    // Engines with tools of their own can read the files by their paths.
    const ready = await bridge.prepareAttachments(attachments).catch(() => attachments)
    if (ready.length < attachments.length) showLeftOut(turn, withLeftOutMarked(attachments, ready))
    return ready
  }

  function showLeftOut({ threadId, question }: Turn, attachments: Attachment[]): void {
    state.setState(shown =>
      withMessages(shown, threadId, messages =>
        messages.map(message => (message.id === question.id ? { ...message, attachments } : message)),
      ),
    )
  }

  async function stream(turn: Turn, given: Attachment[]): Promise<void> {
    const { projectId, threadId, options, engine, userText, request, context } = turn
    const attachments = await prepared(turn, given)
    const planMode = isPlanMode(threadId) || (options.onlyReads === true && hasPlanMode(engine.backend))
    const openDocPath = await neighbours.openDocPath()
    const history = readableHistory(turn)
    const writePrompt = () => neighbours.promptFor({ ...turn, history, attachments, planMode, openDocPath })
    let prompt = await writePrompt()
    const project = needs.findProject(projectId)
    const giveUpAt = now() + BUSY_PATIENCE_MS
    for (;;) {
      if (running.get(threadId) !== turn) return
      let hasBegun = false
      turn.onAnswered = prompt.onAnswered
      const ended = startLane(streams, {
        projectId,
        threadId,
        engine,
        message: prompt.text,
        userMessage: userText,
        request,
        project,
        history,
        attachments,
        cwd: project?.path,
        openDocPath: prompt.knowsOpenDoc ? undefined : openDocPath,
        resume: prompt.resume ?? state.getState().sessionByThread[threadId],
        needsSession: Boolean(prompt.resume),
        memberSlug: context?.teamMember,
        draftTarget: options.draftTarget,
        planMode,
        onStart(requestId) {
          if (options.dispatchSignal?.aborted)
            throw new Error('[stopped] The request was cancelled before dispatch.')
          noteRequest(turn, requestId)
        },
        onEvent(event) {
          hasBegun = true
          turn.reply.apply(event)
          if (event.type === 'system_init') keepSession(turn)
          frames.showSoon(turn)
          tellCaller(options, event)
        },
      })
      // A stop that came before the start goes out behind it.
      if (isStopping(threadId)) stop(turn)
      try {
        await ended
        // `qv` ends a stopped turn as it ends any other.
        if (engine.backend === 'qv' && isStopping(threadId))
          turn.reply.apply({ type: 'result', result: STOPPED_BY_USER })
        return
      } catch (error) {
        if (prompt.resume && messageOf(error) === SESSION_LOST) {
          prompt.onSessionLost?.()
          state.setState(known => ({ sessionByThread: { ...known.sessionByThread, [threadId]: null } }))
          prompt = await writePrompt()
          continue
        }
        if (hasBegun || !BUSY_ENGINE.test(String(error)) || now() > giveUpAt) throw error
      }
      await sleep(BUSY_PAUSE_MS)
      if (isStopping(threadId)) return turn.reply.apply({ type: 'result', result: STOPPED_BY_USER })
    }
  }

  function noteRequest(turn: Turn, requestId: string): void {
    const { threadId, options, engine, taskContext } = turn
    const isAskedAgain = turn.requestId !== undefined
    turn.requestId = requestId
    state.setState(({ requestIdByThread }) => ({
      requestIdByThread: { ...requestIdByThread, [threadId]: requestId },
    }))
    turnDrafts.follow(turn)
    if (isAskedAgain) return
    quietly(() => options.onBackgroundStart?.({ requestId, threadId, backend: engine.backend, taskContext }))
  }

  /** A new session is saved at once: a turn that is cut off never reaches the save at its end. */
  function keepSession(turn: Turn): void {
    const { projectId, threadId, reply } = turn
    const { sessionByThread } = state.getState()
    if (!reply.sessionId || reply.sessionId === sessionByThread[threadId]) return
    state.setState({ sessionByThread: { ...sessionByThread, [threadId]: reply.sessionId } })
    turnDrafts.follow(turn)
    threads.persistThread(projectId, threadId).catch(() => {})
  }

  const isStopping = (threadId: string) => state.getState().stoppingThreads.has(threadId)

  function stop(turn: Turn, source: StopSource = 'user'): void {
    const { requestId } = turn
    // Reading the files for the prompt may hang, too.
    if (!requestId) return void setTimeout(leaveUnbegun, PATIENCE_MS, turn)
    bridge.abortChat(requestId, source)
    streams.endStreamIfStuck(requestId)
  }

  /** A page that was loaded since may not know of it yet. */
  async function stopPursuit(threadId: string, source?: StopSource): Promise<void> {
    const pursuit = (await windows.ask(threadId))?.pursuit
    if (pursuit) bridge.abortChat(pursuit, source)
  }

  function leaveUnbegun(turn: Turn): void {
    if (turn.requestId || running.get(turn.threadId) !== turn) return
    turn.reply.apply({ type: 'result', result: STOPPED_BY_USER })
    turn.leave?.()
  }

  /** Leaves the chat as it was before the turn. */
  function takeBack(turn: Turn): void {
    const { threadId, question, reply } = turn
    state.setState(shown =>
      withMessages(shown, threadId, messages =>
        messages.filter(({ id }) => id !== question.id && id !== reply.message.id),
      ),
    )
    void close(turn)
  }

  function complete(turn: Turn, failure?: string): string {
    const { threadId, question, reply } = turn
    const ended = reply.finish(failure)
    const finished = turn.options.finishReply?.(ended) ?? ended
    state.setState(shown => ({
      ...withMessages(shown, threadId, messages => ensureKeepPostedAssistant(messages, question, finished)),
      sessionByThread: withEntry(shown.sessionByThread, threadId, reply.sessionId),
    }))
    // Nobody knows what a failed turn has left in its session.
    if (finished.turnOutcome !== 'failed' && reply.sessionId) turn.onAnswered?.(reply.sessionId)
    void closeAndTell(turn, finished)
    const text = finished.text ?? ''
    for (const tell of turn.results) quietly(() => tell(text))
    needs.onEnd(threadId)
    return text
  }

  /** Frees the chat and saves it. Until it is saved its draft stays, for the window's next start. */
  async function close(turn: Turn): Promise<boolean> {
    const { projectId, threadId } = turn
    running.delete(threadId)
    release(threadId)
    frames.end(turn)
    turnDrafts.end(turn)
    try {
      await threads.persistThread(projectId, threadId)
    } catch {
      return false
    }
    // The draft may be the next turn's by now.
    if (!running.has(threadId)) turnDrafts.saved(projectId, threadId)
    return true
  }

  async function closeAndTell(
    turn: Turn,
    { text = '', turnOutcome = 'done', failure, staysOnDevice }: Message,
  ): Promise<void> {
    if (!(await close(turn))) return
    const { projectId, threadId, context, options } = turn
    await neighbours.turnSaved({ ...turn, text, staysOnDevice }).catch(() => {})
    const notice = {
      projectId,
      threadId,
      teamMember: context?.teamMember,
      threadTitle: needs.givenNameOf(projectId, threadId) || threads.findSummary(projectId, threadId)?.title,
      status: NOTICES[turnOutcome],
      stopped: turnOutcome === 'stopped',
      background: Boolean(options.onBackgroundStart),
      replyText: text,
      needsUserReason: failure,
    }
    await bridge.notifyTurnDone(notice).catch(() => {})
  }

  return {
    reserve,
    release,
    run,
    /** Begun, and not only reserved. */
    isUnderWay: (threadId: string) => running.has(threadId),

    stopThread(threadId: string, source?: StopSource): void {
      const { runningThreads, stoppingThreads } = state.getState()
      if (!runningThreads.has(threadId)) return void stopPursuit(threadId, source)
      if (stoppingThreads.has(threadId)) return
      state.setState({ stoppingThreads: withMember(stoppingThreads, threadId) })
      const turn = running.get(threadId)
      if (turn) stop(turn, source)
    },

    /** Someone else waits for the final text of a running turn, too. */
    onResult(requestId: string, callback: (text: string) => void): void {
      for (const turn of running.values()) if (turn.requestId === requestId) turn.results.push(callback)
    },
  }
}

/** The list with the finished reply in its place. Whatever was done to the list meanwhile, question and reply are there. */
export function ensureKeepPostedAssistant(
  messages: readonly Message[],
  question: Message,
  reply: Message,
): Message[] {
  if (messages.some(({ id }) => id === reply.id))
    return messages.map(message => (message.id === reply.id ? reply : message))
  const isAsked = messages.some(({ id }) => id === question.id)
  return [...messages, ...(isAsked ? [] : [question]), reply]
}

/** A turn that failed must not be told as finished. */
const NOTICES = { done: 'done', needs_you: 'needs', stopped: 'stopped', failed: 'needs' } as const

function sentenceOf(error: unknown, engineLabel: string): string {
  const errorText = messageOf(error)
  return BUSY_ENGINE.test(errorText)
    ? 'The engine is still ending the last reply. Wait a moment, then try again.'
    : engineFailureText(errorText, engineLabel)
}

function tellCaller(options: SendOptions, event: TarquenEvent): void {
  quietly(() => {
    if (event.type === 'text_delta') options.onTextDelta?.(event.content)
    else if (event.type === 'system_init' && event.model) options.onBackgroundModel?.(event.model)
    else if (event.type === 'options') options.onServerOptions?.(event.options ?? [])
  })
}

/** A caller's own fault must not end the turn. */
function quietly(call: () => void): void {
  try {
    call()
  } catch (error) {
    console.error('[chat turn]', error)
  }
}

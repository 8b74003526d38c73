/** Writes what an engine reads for a turn, and remembers what its session has heard by it. */
import type { Workbench } from '../../frame'
import type { ChatHooks } from '../model'
import { createSessionMemory, missedBy, type SessionStorage, toldBy } from './sessionMemory'
import { buildTurnPrompt, isCommandOf, keepsSession } from './turnPrompt'

type PromptWriterNeeds = Pick<Workbench, 'bridge' | 'projects'> & {
  chats: Pick<Workbench['chats'], 'state'>
  engines: Pick<Workbench['engines'], 'state'>
}

export function createPromptWriter(
  needs: PromptWriterNeeds,
  storage: SessionStorage,
): NonNullable<ChatHooks['writePrompt']> {
  const { bridge, chats, engines, projects } = needs
  const sessions = createSessionMemory(storage)

  return async (turn, notes) => {
    const { threadId, history, planMode } = turn
    const { backendByThread, sessionByThread } = chats.state.getState()
    const backend = backendByThread[threadId] ?? engines.state.getState().defaults.backend
    // Claude plans outside its session.
    const goesOn = keepsSession(backend) && !(backend === 'claude' && planMode)
    const session = goesOn ? sessions.find(turn, backend, sessionByThread[threadId]) : undefined
    const missed = session ? missedBy(session, history) : history
    const room =
      turn.context?.teamMember &&
      (await import('../../teamHub/memberRoom/roomPrompt')).roomPrompt(needs, turn, { backend, session })
    const { text, blocks } = await buildTurnPrompt(bridge, {
      ...turn,
      ...(await room),
      notes,
      backend,
      session,
      missed,
      project: projects.find(turn.projectId),
    })
    return {
      text,
      resume: session?.id,
      knowsOpenDoc: session && !blocks.some(({ isWrittenByLane }) => isWrittenByLane),
      onSessionLost: () => sessions.forget(threadId, backend),
      onAnswered(id) {
        if (!goesOn) return
        // An engine that has lost its session has begun another, which knows only this turn.
        const known = session?.id === id ? session.told : {}
        // `/compact` may have lost all of it.
        const told =
          isCommandOf(backend, turn.request) && /^\/compact\b/.test(turn.request)
            ? {}
            : { ...known, ...toldBy(blocks) }
        const last = chats.state.getState().messagesByThread[threadId]?.at(-1)?.id
        // A command is sent alone, without the missed messages.
        const isBehind = isCommandOf(backend, turn.request) && missed.length > 0
        sessions.note(threadId, backend, {
          id,
          told,
          answers: session?.answers,
          lastMessageId: isBehind ? (session?.lastMessageId ?? '') : last,
        })
      },
    }
  }
}

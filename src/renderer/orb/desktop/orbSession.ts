/** The desktop orb on one computer: it thinks, offers choices, and passes on the approved job. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../lib/base/errors'
import { buildOrbThinkingPrompt, type OrbKnowledge } from '../../../lib/orb/desktop/orbPrompt'
import {
  type OrbThinking,
  type OrbThinkingEvent,
  orbThinkingReducer,
} from '../../../lib/orb/desktop/orbThinking'
import {
  isOrbDiscoveryRequest,
  OPENING_WORDS,
  type OrbTurn,
  parseOrbTurn,
} from '../../../lib/orb/desktop/orbTurn'
import type { OrbHandoff, OrbJob } from '../../../types'
import type { OrbJobStore, SavedTurn } from './orbJobStore'

/** Runs the orb on this Mac or in a cloud workspace. */
export interface OrbExecutor {
  /** Names the project and the computer. */
  key: string
  /** Tells the person where the orb works. */
  note: string
  /** Why the orb can't work here. */
  unavailable?: string
  /** Answers words that need no model. */
  answerAtOnce?(words: string): OrbTurn | undefined
  know(): Promise<OrbKnowledge>
  think(prompt: string, signal: AbortSignal): Promise<string>
  approve(handoff: OrbHandoff, proposalId: string): Promise<void>
  refreshJobs(): Promise<void>
  jobs(): OrbJob[]
  onJobs(changed: () => void): () => void
}

export interface OrbProject {
  projectId: string
  projectName: string
  projectPath?: string
}

export type OrbSession = ReturnType<typeof createOrbSession>

export function createOrbSession(project: OrbProject, executor: OrbExecutor, store: OrbJobStore) {
  const state = createStore(() => ({
    thinking: { kind: 'idle' } as OrbThinking,
    jobs: executor.jobs(),
    isApproving: false,
    approvalError: '',
  }))
  let attempts = 0
  let closing = new AbortController()

  const saved = (): SavedTurn | undefined => store.getState().turns[executor.key]
  const save = (turn: SavedTurn) =>
    store.setState(({ turns }) => ({ turns: { ...turns, [executor.key]: turn } }))
  const dispatch = (event: OrbThinkingEvent) =>
    state.setState(({ thinking }) => ({ thinking: orbThinkingReducer(thinking, event) }))

  /** Without `words`, this is the opening turn. */
  async function ask(words = ''): Promise<void> {
    if (executor.unavailable) return dispatch({ type: 'unavailable', detail: executor.unavailable })
    if (state.getState().thinking.kind === 'thinking') return
    const attempt = ++attempts
    const { signal } = closing
    dispatch({ type: 'start', attempt, message: words })
    try {
      const turn = executor.answerAtOnce?.(words) ?? (await think(words, signal))
      if (signal.aborted) return
      save({ turn, words, proposalId: crypto.randomUUID() })
      state.setState({ approvalError: '' })
      dispatch({ type: 'finish', attempt })
    } catch (error) {
      dispatch({ type: 'fail', attempt, detail: messageOf(error) })
    }
  }

  async function think(message: string, signal: AbortSignal): Promise<OrbTurn> {
    const known = await executor.know()
    signal.throwIfAborted()
    const { projectName, projectPath = '' } = project
    const facts = {
      ...known,
      projectName,
      projectPath,
      jobs: executor.jobs(),
      previous: saved()?.turn,
      message,
    }
    const parsed = parseOrbTurn(await executor.think(buildOrbThinkingPrompt(facts), signal), {
      roster: known.members.map(({ slug }) => slug),
      discovery: isOrbDiscoveryRequest(message || OPENING_WORDS),
    })
    if (!parsed.ok) throw new Error(parsed.error)
    return parsed.turn
  }

  async function approve(): Promise<void> {
    const shown = saved()
    if (!shown?.turn.handoff || state.getState().isApproving) return
    state.setState({ isApproving: true, approvalError: '' })
    try {
      await executor.approve(shown.turn.handoff, shown.proposalId)
      if (saved() === shown) dropProposal()
    } catch (error) {
      state.setState({ approvalError: messageOf(error) })
    } finally {
      state.setState({ isApproving: false })
    }
  }

  function dropProposal(): void {
    const shown = saved()
    if (shown) save({ ...shown, turn: { ...shown.turn, handoff: undefined } })
  }

  /** After a failed refresh, jobs keep their last state. */
  const refreshJobs = () => executor.refreshJobs().catch(() => {})

  /** Returns the function that closes it. */
  function open(): () => void {
    closing = new AbortController()
    const stopFollowing = executor.onJobs(() => state.setState({ jobs: executor.jobs() }))
    void refreshJobs()
    if (!saved()) void ask()
    return () => {
      stopFollowing()
      closing.abort()
      dispatch({ type: 'reset' })
    }
  }

  return { state, key: executor.key, open, ask, approve, dropProposal, refreshJobs }
}

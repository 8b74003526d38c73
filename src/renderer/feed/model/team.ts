/** Who is awake, and how a project gets its first members. */
import { createStore } from 'zustand/vanilla'
import type { FeedMember } from '../../../lib/feed/view/records'
import { put } from '../../../lib/feed/view/state/reducer'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import type { FeedCore } from './core'
import type { FeedRounds } from './rounds'

export interface TeamState {
  /** Null until they are read. */
  members: FeedMember[] | null
  waking: Record<string, true>
  error: string | null
  isStarting: boolean
}

const NO_TOOL = 'A team needs the latest Nuvro CLI. Add it in Settings, under Computer.'

export function createTeamControl({ client, view }: FeedCore, rounds: FeedRounds) {
  const state = createStore<TeamState>(() => ({ members: null, waking: {}, error: null, isStarting: false }))
  let changes = 0

  async function load(): Promise<void> {
    const before = changes
    const result = await client.members()
    const isNews = result.ok && JSON.stringify(result.data) !== JSON.stringify(state.getState().members)
    if (isNews && before === changes) state.setState({ members: result.data })
  }

  async function setOn(name: string, on: boolean): Promise<boolean> {
    state.setState({ error: null })
    const result = await client.setMember(name, on)
    changes++
    if (!result.ok) state.setState({ error: failureLine(result.error) })
    else
      state.setState(({ members }) => ({
        members: members?.map(member => (member.name === name ? { ...member, on } : member)) ?? null,
      }))
    return result.ok
  }

  /** If there is a goal, it asks them for ideas at once. */
  async function wake(names: readonly string[]): Promise<void> {
    const mark = (name: string, isWaking: boolean) =>
      state.setState(({ waking }) => ({ waking: put(waking, name, isWaking || null) }))
    const asleep = names.filter(name => !state.getState().waking[name])
    const woken: string[] = []
    for (const name of asleep) mark(name, true)
    for (const name of asleep) {
      if (!(await setOn(name, true))) break
      woken.push(name)
    }
    for (const name of asleep) mark(name, false)
    if (woken.length > 0 && view.getState().theme?.text)
      await rounds.ping('event', woken.length === 1 ? woken[0] : undefined)
  }

  /** Answers whether there is a team now. An `auto` start fails without a word. */
  async function start(auto: boolean, goal?: string): Promise<boolean> {
    if (state.getState().isStarting) return false
    state.setState({ isStarting: true, error: null })
    const result = await client.start(auto, goal)
    const error = result.ok || auto ? null : result.error.unavailable ? NO_TOOL : failureLine(result.error)
    state.setState({ isStarting: false, error })
    return result.ok
  }

  return { state, load, setOn, wake, start }
}

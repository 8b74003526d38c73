import { createStore } from 'zustand/vanilla'
import type { WorldMember, WorldTalkEvent } from '../../../types'
import type { Surroundings } from './surroundings'

const NOT_STARTED = 'Could not start this conversation.'

interface Turn {
  role: 'user' | 'assistant'
  text: string
}

interface TalkState {
  /** The teammate in the dialogue. */
  member?: WorldMember
  /** By slug. */
  transcripts: ReadonlyMap<string, Turn[]>
  line: string
  /** `text` is the reply so far. */
  inFlight?: { id: string; slug: string; text: string }
  error: string
}

export function createTalk({ bridge, projectId, noteProgress }: Surroundings) {
  const state = createStore<TalkState>(() => ({ transcripts: new Map(), line: '', error: '' }))
  const conversationIds = new Map<string, string>()

  const append = (slug: string, turn: Turn) =>
    state.setState(({ transcripts }) => ({
      transcripts: new Map(transcripts).set(slug, [...(transcripts.get(slug) ?? []), turn]),
    }))

  async function sendTalkMessage(): Promise<void> {
    const { member, inFlight, line } = state.getState()
    const message = line.trim()
    if (!member || inFlight || !message) return
    const { slug } = member
    const requestId = `world_${Date.now()}_${Math.random().toString(36).slice(2)}`
    const conversationId = conversationIds.get(slug) ?? `world_${crypto.randomUUID().replaceAll('-', '')}`
    conversationIds.set(slug, conversationId)
    state.setState({ inFlight: { id: requestId, slug, text: '' }, line: '', error: '' })
    append(slug, { role: 'user', text: message })
    const answer = await bridge
      .worldTalkStart({ requestId, conversationId, projectId, member, message })
      .catch(() => undefined)
    if (!answer?.ok) hear({ requestId, type: 'error', error: answer?.error })
  }

  function hear({ requestId, type, text = '', error }: WorldTalkEvent): void {
    const { inFlight } = state.getState()
    if (inFlight?.id !== requestId) return
    if (type === 'delta') state.setState({ inFlight: { ...inFlight, text: inFlight.text + text } })
    else if (type === 'error') state.setState({ inFlight: undefined, error: error || NOT_STARTED })
    else if (type === 'done') {
      state.setState({ inFlight: undefined })
      append(inFlight.slug, { role: 'assistant', text: inFlight.text })
      noteProgress(({ conversations }) => ({ conversations: conversations + 1 }))
    }
  }

  function stop(error = ''): void {
    const { inFlight } = state.getState()
    if (!inFlight) return
    state.setState({ inFlight: undefined, error })
    // If this fails, the rest of the reply still isn't shown.
    bridge.worldTalkCancel(inFlight.id).catch(() => {})
  }

  return {
    state,
    sendTalkMessage,
    hear,
    stop,
    type: (line: string) => state.setState({ line }),

    /** Without a member, the dialogue closes. */
    turnTo(member?: WorldMember): void {
      if (member?.slug === state.getState().member?.slug) return
      stop()
      state.setState({ member, line: '', error: '' })
    },
  }
}

/** The screen's copy of the cards, with this visit's votes and chats. One action runs at a time. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { isAmbientLive } from '../../../lib/ambient/card'
import type { MindIdea, MindResult, NightModeStatus } from '../../../types'
import { plainErrorText } from '../../ui/plainErrorText'

export type MindVote = 'keep' | 'pass'

export interface MindLine {
  role: 'user' | 'assistant'
  text: string
}

export interface MindShown {
  view: 'loading' | 'ready'
  action: 'idle' | 'idea' | 'vote' | 'chat'
  error: string
  cards: MindIdea[]
  selectedId?: string
  idea: string
  question: string
  votes: Record<string, MindVote>
  chats: Record<string, MindLine[]>
  ambient?: NightModeStatus
  isSwitching: boolean
}

export type MindBridge = Pick<
  Bridge,
  | 'mindList'
  | 'mindAdd'
  | 'mindVote'
  | 'mindAsk'
  | 'onMindText'
  | 'onMindChanged'
  | 'nightModeStatus'
  | 'onNightModeEvent'
  | 'nightModeStart'
  | 'nightModeStop'
>

export type MindScreen = ReturnType<typeof createMindScreen>

export const listensPrivately = (ambient?: NightModeStatus): boolean =>
  isAmbientLive(ambient) && ambient?.privateMode === true

export function createMindScreen(bridge: MindBridge, onListening?: (status: NightModeStatus) => void) {
  const state = createStore<MindShown>(() => ({
    view: 'loading',
    action: 'idle',
    error: '',
    cards: [],
    idea: '',
    question: '',
    votes: {},
    chats: {},
    isSwitching: false,
  }))
  const { getState, setState } = state
  let loads = 0

  return { state, open, addMindIdea, voteMindCard, askMindCard, toggleMindListening }

  /** Returns the function that closes it. */
  function open(): () => void {
    const removers = [bridge.onMindChanged(load), bridge.onNightModeEvent(ambient => setState({ ambient }))]
    // Votes and chats belong to one visit, unless an action was still running when it ended.
    setState({ ambient: undefined, ...(getState().action === 'idle' && { votes: {}, chats: {} }) })
    void load()
    bridge.nightModeStatus().then(
      status => setState(({ ambient }) => ({ ambient: ambient ?? status })),
      // If this fails, the switch shows as off, and pressing it reports the problem.
      () => {},
    )
    return () => {
      for (const remove of removers) remove()
    }
  }

  async function load(): Promise<void> {
    const number = ++loads
    const { ok, cards = [], error } = await bridge.mindList().catch(failed('Could not read your ideas.'))
    if (number !== loads) return
    if (!ok) return setState({ view: 'ready', error })
    // An overheard idea doesn't replace the card that the person is reading.
    const selected = cards.find(({ id }) => id === getState().selectedId) ?? cards.at(-1)
    setState({ view: 'ready', error: '', cards, selectedId: selected?.id })
  }

  async function addMindIdea(): Promise<void> {
    const said = getState().idea.trim()
    if (!said) return
    await act('idea', async () => {
      const { ok, card, error } = await bridge.mindAdd({ said }).catch(failed('Try this idea again.'))
      if (!ok || !card) return setState({ error: error || 'Could not picture this idea.' })
      const others = getState().cards.filter(({ id }) => id !== card.id)
      setState({ cards: [...others, card], selectedId: card.id, idea: '' })
    })
  }

  async function voteMindCard(vote: MindVote): Promise<void> {
    const id = getState().selectedId
    if (!id) return
    await act('vote', async () => {
      const { ok } = await bridge.mindVote({ id, vote }).catch(failed())
      if (ok) setState(({ votes }) => ({ votes: { ...votes, [id]: vote } }))
      else setState({ error: 'Could not save your choice. Try again.' })
    })
  }

  async function askMindCard(): Promise<void> {
    const id = getState().selectedId
    const question = getState().question.trim()
    if (!id || !question) return
    await act('chat', async () => {
      const requestId = crypto.randomUUID()
      const asked: MindLine[] = [...(getState().chats[id] ?? []), { role: 'user', text: question }]
      const showAnswer = (text: string) =>
        setState(({ chats }) => ({ chats: { ...chats, [id]: [...asked, { role: 'assistant', text }] } }))
      let streamed = ''
      const stopHearing = bridge.onMindText(piece => {
        if (piece.requestId !== requestId) return
        streamed += piece.text
        showAnswer(streamed)
      })
      showAnswer('')
      setState({ question: '' })
      const { ok, answer = '' } = await bridge.mindAsk({ id, question, requestId }).catch(failed())
      stopHearing()
      if (ok) showAnswer(answer)
      else setState({ error: 'Olni could not answer. Ask again.' })
    })
  }

  async function toggleMindListening(prefs: Parameters<Bridge['nightModeStart']>[0]): Promise<void> {
    const { ambient, isSwitching } = getState()
    if (isSwitching) return
    setState({ isSwitching: true, error: '' })
    try {
      if (isAmbientLive(ambient)) setState({ ambient: await bridge.nightModeStop() })
      if (listensPrivately(ambient)) return
      const started = await bridge.nightModeStart({ ...prefs, privateMode: true })
      setState({ ambient: started, error: started.error ?? '' })
      onListening?.(started)
    } catch (error) {
      setState({ error: plainErrorText(error, 'Could not start listening.') })
    } finally {
      setState({ isSwitching: false })
    }
  }

  async function act(action: MindShown['action'], work: () => Promise<void>): Promise<void> {
    if (getState().action !== 'idle') return
    setState({ action, error: '' })
    await work().finally(() => setState({ action: 'idle' }))
  }
}

const failed =
  (otherwise = '') =>
  (error: unknown): MindResult => ({ ok: false, error: plainErrorText(error, otherwise) })

/**
 * One visit to a project's home stage, without React: what is offered, what a choice starts, and where a reply goes.
 * Each project has its own stage. Replies to a closed stage wait for the next visit.
 */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import { messageOf } from '../../../../lib/base/errors'
import { cleanTitle } from '../../../../lib/orb/context/titles'
import type { Project } from '../../../../types'
import type { DovuvuruOptions } from '../../dovuvuruTurn'
import { onParkedChange, type ParkedAnswer, readParkedAnswers, writeParkedAnswers } from '../../parkedAnswers'
import { createDialogue } from './dialogue'
import { answersBackLine } from './labels'
import {
  DELEGATE,
  deckMove,
  fallbackOrbContext,
  goMove,
  type Move,
  type MoveLane,
  type MoveSources,
  missionCardMoves,
  modelSuggestedMoves,
  moveLane,
  moveList,
  READY,
} from './moves'
import { offersToAct, parseOptionsLine, splitDialogueLines } from './reply'
import { teamStatusDigest } from './statusLines'

export interface StageNeeds {
  bridge: Pick<
    Bridge,
    'getOrbContext' | 'recordOrbChoice' | 'getGmSnapshot' | 'recordDovuvuruParkedTelemetry'
  >
  project: Pick<Project, 'id' | 'path'> | undefined
  sendDovuvuruMessage: (prompt: string, options: DovuvuruOptions) => Promise<string>
  now?: () => number
}

export interface StageState extends MoveSources {
  inFlight: readonly InFlightMove[]
  /** The foreground move that hasn't been answered yet. */
  awaited?: InFlightMove
  /** Counts the person's choices. */
  exchangeIndex: number
  /** The mission whose card is shown. */
  mission?: Move
  memory: readonly { id: string; q: string; a: string }[]
  notice?: string
  error?: string
}

export interface InFlightMove {
  id: string
  label: string
  startedAt: number
  exchangeIndex: number
  gotServerDeck: boolean
}

export type ChoiceSource = 'tap' | 'key' | 'text'
export type Stage = ReturnType<typeof createStage>

const REMEMBERED_EXCHANGES = 5
const REMEMBERED_CHARACTERS = 600

/** Empty while the dialogue waits for the answer to the person's last choice. */
export function movesOnShow(state: StageState): Move[] {
  if (state.awaited?.exchangeIndex === state.exchangeIndex) return []
  return state.mission ? missionCardMoves : moveList(state)
}

export function createStage({ bridge, project, sendDovuvuruMessage, now = Date.now }: StageNeeds) {
  const projectPath = project?.path ?? ''
  const contextKey = project?.id ?? 'none'
  const dialogue = createDialogue()
  const state = createStore<StageState>(() => ({
    parked: readParkedAnswers(contextKey, now()),
    nextSteps: [],
    suggestions: [],
    offersGo: false,
    inFlight: [],
    exchangeIndex: 0,
    memory: [],
  }))
  const { getState: current, setState: change } = state
  let isOpen = false
  let contextReads = 0

  // A failure to log changes nothing on the stage.
  const sendStageTelemetry = (kind: string, fields = {}) =>
    void bridge.recordDovuvuruParkedTelemetry({ kind, ...fields }).catch(() => {})

  /** Greets, unless something has been said already. */
  async function readContext(): Promise<void> {
    const read = ++contextReads
    const answer = project && (await bridge.getOrbContext(projectPath, project.id).catch(() => undefined))
    if (read !== contextReads) return
    const { beats, suggestions } = answer ?? fallbackOrbContext
    change({ suggestions })
    const waiting = current().parked.length
    if (!dialogue.state.getState().line)
      dialogue.say(waiting > 0 ? [answersBackLine(waiting), ...beats] : beats)
  }

  function chooseOrbMove(move: Move | undefined, source: ChoiceSource, index?: number): void {
    const words = dialogue.state.getState().freeText.trim()
    if (!move && !words) return
    const label = move?.label ?? words
    // The move goes on even if its line in the notes can't be written.
    bridge.recordOrbChoice({ projectPath, label, source, index }).catch(() => {})

    const { mission, exchangeIndex, memory } = current()
    change({
      exchangeIndex: exchangeIndex + 1,
      offersGo: false,
      mission: undefined,
      notice: undefined,
      error: undefined,
    })
    dialogue.setFreeText('')
    dialogue.select(0)

    const send = (prompt: string, shown: string, dispatchKind: string, lane: MoveLane) =>
      void dispatch({ prompt, label: shown, lane }, { dispatchKind, source })
    const kind = move?.kind ?? 'unknown'

    if (!move) send(words, words, 'free_text', moveLane(move))
    else if (move.id.startsWith(READY)) openParked(move.id.slice(READY.length))
    else if (move.id === 'status') void tellStatus()
    else if (move.id === 'mission-back') dialogue.say(['Pick another move.'])
    else if (move.id === 'mission-send') {
      if (mission?.prompt) send(missionPrompt(mission), mission.label, 'mission', 'background')
      else
        dialogue.say([
          'That mission came through without instructions. Pick another move or say it your way.',
        ])
    } else if (move.confirm) {
      change({ mission: move })
      dialogue.say([[move.confirm, move.missionLane].filter(Boolean).join(' · ')])
    } else if (move.id.startsWith(DELEGATE)) send(handOverPrompt(move), label, kind, moveLane(move))
    else if (!move.prompt) dialogue.say(['That move came through empty. Pick another or say it your way.'])
    else if (move.id === goMove.id)
      send(move.prompt, `go: ${cleanTitle(memory.at(-1)?.q || 'previous turn', 44)}`, kind, moveLane(move))
    else send(move.prompt, label, kind, moveLane(move))
  }

  async function tellStatus(): Promise<void> {
    const { exchangeIndex } = current()
    try {
      const snapshot = projectPath ? await bridge.getGmSnapshot(projectPath) : undefined
      if (snapshot?.error) throw new Error(snapshot.error)
      if (exchangeIndex === current().exchangeIndex) dialogue.say(teamStatusDigest(snapshot))
    } catch (error) {
      change({ error: `I couldn't read the team: ${messageOf(error)}` })
    }
  }

  async function dispatch(
    { prompt, label, lane }: { prompt: string; label: string; lane: MoveLane },
    logged: { dispatchKind: string; source: ChoiceSource },
  ): Promise<void> {
    const { inFlight, exchangeIndex, memory, awaited } = current()
    // Two moves with the same label would also share a chat.
    if (inFlight.some(other => other.label === label)) {
      sendStageTelemetry('orb_duplicate_blocked')
      return dialogue.say([`Still working on "${label}".`])
    }
    const move = { id: crypto.randomUUID(), label, startedAt: now(), exchangeIndex, gotServerDeck: false }
    const background = lane === 'background'
    change({ inFlight: [...inFlight, move], awaited: background ? awaited : move })
    sendStageTelemetry('orb_dispatch', { ...logged, inFlight: current().inFlight.length })
    dialogue.say([background ? "On it. I'll come back with the answer." : 'Thinking…'])
    dialogue.finishLine()

    try {
      const reply = await sendDovuvuruMessage(prompt, {
        ...(background && { background, label }),
        history: memory,
        onServerOptions(deck) {
          if (deck.length === 0) return
          move.gotServerDeck = true
          change({ nextSteps: deck.map(deckMove) })
        },
      })
      onOrbTurnResult(move, reply)
    } catch (error) {
      land(move)
      const failure = `"${label}" didn't go through: ${messageOf(error)}`
      if (!isOpen) return park({ id: move.id, label, lines: [failure] })
      change({ error: failure })
      if (move.exchangeIndex === current().exchangeIndex) dialogue.say(['Pick another move.'])
    }
  }

  const land = (move: InFlightMove) =>
    change(({ inFlight, awaited }) => ({
      inFlight: inFlight.filter(other => other !== move),
      awaited: awaited === move ? undefined : awaited,
    }))

  function onOrbTurnResult(move: InFlightMove, reply: string): void {
    const { id, label, gotServerDeck } = move
    const durationSeconds = Math.max(0, Math.round((now() - move.startedAt) / 1000))
    sendStageTelemetry('orb_turn_result', { ok: true, durationSeconds })
    land(move)
    const { prose, labels } = parseOptionsLine(reply)
    const offerGo = !gotServerDeck && offersToAct(prose)
    const lines = prose ? splitDialogueLines(prose) : ['Done.']
    const answer = { id, label, lines, offerGo }
    if (!isOpen) {
      park(answer)
      return
    }
    void readContext()
    if (labels.length > 0 && !gotServerDeck) change({ nextSteps: modelSuggestedMoves(labels) })
    remember({ id, label, prose })

    const { freeText, isFolded, isTyping } = dialogue.state.getState()
    const { awaited, mission, exchangeIndex } = current()
    const hasMovedOn = move.exchangeIndex !== exchangeIndex
    if (freeText || isFolded || awaited || mission || (hasMovedOn && isTyping)) {
      park(answer)
      change({ notice: `${label} is ready` })
      if (!hasMovedOn) dialogue.say(['The answer is here when you want it.'])
    } else {
      change({ offersGo: offerGo })
      dialogue.select(0)
      dialogue.sayNext(hasMovedOn ? [`back with "${label}":`, ...lines] : lines)
    }
  }

  function park(answer: Pick<ParkedAnswer, 'id' | 'label' | 'lines' | 'offerGo'>): void {
    keepParked(parked => [...parked, { contextKey, ...answer, parkedAt: now() }])
    sendStageTelemetry('orb_parked')
  }

  /** Includes answers to moves of an earlier visit. */
  function showParked(): void {
    const known = current().parked.map(({ id }) => id)
    const parked = readParkedAnswers(contextKey, now(), current().parked)
    const arrived = parked.findLast(({ id }) => !known.includes(id))
    change({ parked, ...(arrived && { notice: `${arrived.label} is ready` }) })
  }

  function openParked(id: string): void {
    const answer = current().parked.find(other => other.id === id)
    if (!answer) return
    keepParked(parked => parked.filter(other => other.id !== id))
    // Remembered last, as "go" refers to the latest exchange, which is now this one.
    remember({ id, label: answer.label, prose: answer.lines.join(' ') })
    change({ offersGo: answer.offerGo === true })
    dialogue.say(answer.lines)
    sendStageTelemetry('orb_parked_opened', { waitedMs: now() - answer.parkedAt })
  }

  /** Reads the list first, as another window may have changed it. */
  function keepParked(alter: (parked: readonly ParkedAnswer[]) => ParkedAnswer[]): void {
    const parked = readParkedAnswers(contextKey, now(), current().parked)
    change({ parked: writeParkedAnswers(contextKey, alter(parked)) })
  }

  function remember({ id, label, prose }: { id: string; label: string; prose: string }): void {
    const others = current().memory.filter(exchange => exchange.id !== id)
    change({
      memory: [...others, { id, q: label, a: prose.slice(0, REMEMBERED_CHARACTERS) }].slice(
        -REMEMBERED_EXCHANGES,
      ),
    })
  }

  return {
    state,
    dialogue,
    chooseOrbMove,

    /** Returns the function that closes it. */
    open(): () => void {
      isOpen = true
      const stopHearing = onParkedChange(showParked)
      void readContext()
      return () => {
        isOpen = false
        stopHearing()
      }
    },
  }
}

const missionPrompt = ({ prompt, missionLane }: Move) =>
  missionLane ? `${prompt}\n\nMission lane: ${missionLane}` : prompt

const handOverPrompt = ({ id, label }: Move) =>
  `Hand this over to ${id.slice(DELEGATE.length)}, and tell me who has it and what comes next: ${label}`

/** The sketch: a drawing that can be heard at once, changed with words, and saved in Ableton. Ends with its screen. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../../lib/base/errors'
import type { StudioResult } from '../../../../types'
import { keptTexts } from '../../../keptTexts'
import { askStudio, NO_MESSAGE, type StudioMember, type StudioMessage } from '../askStudio'
import { BAR_SECONDS, type Drawing, instrumentOf, keyOf, storedDrawing } from './drawing'
import type { Speaker } from './speaker'
import { asBase64, encodeWav, renderDrawing } from './synthesiser'
import { editDrawing } from './wordEdits'

export interface SketchState extends StudioMessage {
  drawing: Drawing
  instruments: NonNullable<StudioResult['instruments']>
  /** The running operation. Only one at a time. */
  doing?: 'listing' | 'playing' | 'keeping'
  /** The keys of the drawing that is playing, and of the last saved one. */
  playing?: string
  kept?: string
}

const KEPT_AS = 'studio-drawing:v1'

export function createSketch(studio: StudioMember, speaker: Speaker) {
  const state = createStore<SketchState>(() => ({
    ...NO_MESSAGE,
    drawing: storedDrawing(keptTexts.read(KEPT_AS)),
    instruments: [],
  }))
  const tell = (message: string) => state.setState({ message, isError: false })
  const stopped = () => state.setState({ playing: undefined })
  let lastSend: { key: string; takeId: string } | undefined
  /** Stops the current sound, even after another voice was chosen. */
  let stop: () => unknown
  let playTimer: ReturnType<typeof setTimeout> | undefined
  let variations = 0

  async function act(
    doing: SketchState['doing'],
    otherwise: string,
    work: (drawing: Drawing) => Promise<unknown>,
  ) {
    if (state.getState().doing) return
    state.setState({ doing })
    await work(state.getState().drawing).catch(error =>
      state.setState({ message: messageOf(error, otherwise), isError: true }),
    )
    state.setState({ doing: undefined })
  }

  function service(missing = 'Choose an instrument in Nuvro Desktop.') {
    if (!studio) throw new Error(missing)
    return studio
  }

  /** An unchanged drawing is not sent twice. */
  async function takeOf(drawing: Drawing): Promise<string> {
    const key = keyOf(drawing)
    if (lastSend?.key === key) return lastSend.takeId
    const unconfirmed = 'The instrument track could not be confirmed.'
    const request = { op: 'sendInstrument', ...instrumentOf(drawing.voice), points: drawing.points }
    const { instrumentTakeId: takeId, message, error } = await askStudio(service(), request, unconfirmed)
    if (!takeId) throw new Error(error || unconfirmed)
    lastSend = { key, takeId }
    tell(message || 'Your drawing is now in Ableton.')
    return takeId
  }

  async function playInAbleton(drawing: Drawing): Promise<void> {
    tell('Loading your drawing into the selected instrument…')
    const takeId = await takeOf(drawing)
    const play = await askStudio(
      service(),
      { op: 'playInstrument', takeId },
      'Press the clip’s play button in Ableton.',
    )
    tell(play.message || 'Playing in Ableton.')
    playTimer = setTimeout(stopped, BAR_SECONDS * 1000)
    stop = async () => {
      const { message } = await askStudio(
        service(),
        { op: 'stopInstrument', takeId },
        'Stop the clip in Ableton.',
      )
      clearTimeout(playTimer)
      tell(message || 'Stop requested in Ableton.')
    }
  }

  async function playHere(drawing: Drawing): Promise<void> {
    stop = await speaker.play(renderDrawing(drawing), stopped)
    tell('')
  }

  function change(changes: Partial<Drawing>): void {
    const drawing = { ...state.getState().drawing, ...changes }
    state.setState({ drawing })
    keptTexts.write(KEPT_AS, JSON.stringify({ version: 1, ...drawing }))
  }

  /** False if the words weren't understood. */
  function edit(instruction: string, variation = 0): boolean {
    try {
      change(editDrawing(state.getState().drawing, instruction, variation))
      tell('')
      return true
    } catch (error) {
      state.setState({ message: messageOf(error), isError: true })
      return false
    }
  }

  return {
    state,
    change,
    edit,
    vary: () => edit('', ++variations),

    refreshInstruments: () =>
      act('listing', 'Could not read your sounds.', async () => {
        tell('Reading Ableton instruments and Serum presets…')
        const member = service('Open this in Nuvro Desktop to load your sounds.')
        const { instruments = [], message } = await askStudio(
          member,
          { op: 'instruments' },
          'Could not read your instruments.',
        )
        state.setState({ instruments })
        if (instruments.length > 0) tell(message || 'Choose a sound.')
        else tell(message || 'No instruments found. Load a MIDI instrument in Ableton, then refresh sounds.')
      }),

    playOrStop: () =>
      act('playing', 'Could not play audio. Check your sound output and try again.', async drawing => {
        if (state.getState().playing) {
          await stop()
          return stopped()
        }
        await (instrumentOf(drawing.voice) ? playInAbleton(drawing) : playHere(drawing))
        state.setState({ playing: keyOf(drawing) })
      }),

    keep: () =>
      act('keeping', 'Could not send the sound.', async drawing => {
        tell('Sending your drawing to Ableton…')
        const member = service('Open this in Nuvro Desktop to send it to Ableton.')
        if (instrumentOf(drawing.voice)) {
          await takeOf(drawing)
          tell('Kept in Ableton. Save the Set to keep it between sessions.')
        } else {
          const wav = asBase64(encodeWav(renderDrawing(drawing)))
          await askStudio(member, { op: 'sendDrawing', wav }, 'Ableton did not accept the sound.')
          tell('Kept on a new audio track in Ableton. Save the Set to keep it between sessions.')
        }
        state.setState({ kept: keyOf(drawing) })
      }),

    close(): void {
      clearTimeout(playTimer)
      speaker.close()
    },
  }
}

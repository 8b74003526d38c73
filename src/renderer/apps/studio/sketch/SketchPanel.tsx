import { Eraser, Play, RefreshCw, Shuffle, Square, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { capitalizeLabel } from '../../../../lib/base/text/capitalizeLabel'
import { useKeptText } from '../../../keptTexts'
import { Button, IconButton, TextField } from '../../../ui'
import type { StudioMember } from '../askStudio'
import { MessageLine } from '../MessageLine'
import { DrawingPad } from './DrawingPad'
import { BUILT_IN_VOICES, EMPTY_DRAWING, instrumentOf, keyOf } from './drawing'
import { createSketch } from './sketch'
import { createSpeaker } from './speaker'

export function SketchPanel({ studio }: { studio: StudioMember }) {
  const [sketch] = useState(() => createSketch(studio, createSpeaker()))
  useEffect(() => sketch.close, [sketch])
  const { drawing, instruments, doing, playing, kept, message, isError } = useStore(sketch.state)
  const [isErasing, setErasing] = useState(false)
  const [words, setWords] = useKeptText('studio-words')

  const voices = new Map<string, string>(BUILT_IN_VOICES.map(voice => [voice, capitalizeLabel(voice)]))
  for (const { source, id, name } of instruments)
    voices.set(`${source}:${id}`, `${name} · ${capitalizeLabel(source)}`)
  // The drawing stores its instrument; the list must be loaded.
  if (!voices.has(drawing.voice)) voices.set(drawing.voice, instrumentOf(drawing.voice)?.soundId ?? '')

  return (
    <section className="apps-studio-card" aria-label="Sketch">
      <div className="apps-studio-row">
        <Button
          look="primary"
          icon={playing ? <Square /> : <Play />}
          busy={doing === 'playing'}
          onClick={sketch.playOrStop}
        >
          {playing ? 'Stop' : 'Play'}
        </Button>
        <select
          aria-label="Sound"
          value={drawing.voice}
          onChange={event => sketch.change({ voice: event.target.value })}
        >
          {[...voices].map(([voice, name]) => (
            <option key={voice} value={voice}>
              {name}
            </option>
          ))}
        </select>
        <IconButton
          label="Refresh sounds"
          icon={<RefreshCw />}
          aria-busy={doing === 'listing'}
          onClick={sketch.refreshInstruments}
        />
        <span data-gap="" />
        <IconButton label="Variation" icon={<Shuffle />} onClick={sketch.vary} />
        <IconButton
          label="Erase"
          icon={<Eraser />}
          pressed={isErasing}
          onClick={() => setErasing(!isErasing)}
        />
        <IconButton
          label="Clear the drawing"
          icon={<Trash2 />}
          onClick={() => sketch.change({ points: EMPTY_DRAWING.points })}
        />
      </div>
      <DrawingPad
        points={drawing.points}
        isErasing={isErasing}
        isPlaying={!!playing}
        onChange={points => sketch.change({ points })}
      />
      <form
        className="apps-studio-row"
        onSubmit={event => {
          event.preventDefault()
          if (sketch.edit(words)) setWords('')
        }}
      >
        <TextField
          label="Change it with words"
          hidesLabel
          placeholder="Lower, more space, smoother…"
          value={words}
          onChange={event => setWords(event.target.value)}
        />
        <Button type="submit" disabled={!words.trim()}>
          Change
        </Button>
        <Button busy={doing === 'keeping'} busyLabel="Sending…" onClick={sketch.keep}>
          {kept === keyOf(drawing) ? 'Kept ✓' : 'Keep in Ableton'}
        </Button>
      </form>
      <MessageLine message={message} isError={isError} />
    </section>
  )
}

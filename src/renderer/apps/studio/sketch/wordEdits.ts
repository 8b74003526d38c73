/** Changes a drawing by a few plain words, without a model. A request with any unknown word is refused as a whole. */
import { sum } from '../../../../lib/base/statistics'
import {
  asHeight,
  BUILT_IN_VOICES,
  type Drawing,
  hasNote,
  instrumentOf,
  isBuiltInVoice,
  POINTS,
} from './drawing'

const EDITS = {
  lower: ['lower', 'deeper', 'low'],
  higher: ['higher', 'high'],
  space: ['space', 'sparser', 'gaps'],
  movement: ['movement', 'bouncy', 'bouncing'],
  smooth: ['smooth', 'smoother'],
  rising: ['rising', 'rise'],
  falling: ['falling', 'fall'],
}
const MEANINGFUL = new Set<string>([...Object.values(EDITS).flat(), ...BUILT_IN_VOICES])
const FILLERS = new Set(
  'make it a an the sound phrase please with and more some little bit slightly'.split(' '),
)

const HINT =
  'Try “lower”, “higher”, “more space”, “more movement”, or “smoother”. These local edits cannot handle that request yet.'

const DEFAULT_PHRASE = Array.from({ length: POINTS }, (_, at) => 0.55 + 0.12 * Math.sin(at / 8))

/** Without words, a variation other than 0 creates another version of the same line. */
export function editDrawing(drawing: Drawing, instruction: string, variation = 0): Drawing {
  const words = instruction
    .toLowerCase()
    .split(/[\s,.!]+/)
    .filter(word => word && !FILLERS.has(word))
  const wants = (edit: keyof typeof EDITS) => EDITS[edit].some(word => words.includes(word))
  const isUnderstood = words.length > 0 && words.every(word => MEANINGFUL.has(word))
  const contradicts = (wants('lower') && wants('higher')) || (wants('rising') && wants('falling'))
  if (instruction.trim() && (!isUnderstood || contradicts)) throw new Error(HINT)

  const line = hasNote(drawing.points) ? drawing.points : DEFAULT_PHRASE
  const move = wants('lower') ? 0.14 : wants('higher') ? -0.14 : 0
  const slope = wants('rising') ? -1 : wants('falling') ? 1 : 0
  const points = line.map((point, at) => {
    if (point === null || (wants('space') && at % 16 >= 10)) return null
    let height = slope ? 0.5 + slope * (at / (POINTS - 1) - 0.5) * 0.6 : point + move
    if (wants('smooth')) {
      const around = line.slice(Math.max(0, at - 3), at + 4).filter(near => near !== null)
      height = sum(around) / around.length + move
    }
    if (wants('movement')) height += 0.1 * Math.sin(at / 3 + variation)
    if (variation) height += 0.065 * Math.sin(at / 5 + 1.7 * variation)
    return asHeight(height)
  })
  if (!hasNote(points))
    throw new Error('This drawing is already in the gaps. Draw a longer line to add more space.')
  return { points, voice: (!instrumentOf(drawing.voice) && words.find(isBuiltInVoice)) || drawing.voice }
}

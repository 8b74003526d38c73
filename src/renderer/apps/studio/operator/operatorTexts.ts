/** Instructions for the agent that controls the person's Ableton. */
import { type InspirationProfile, profileName } from './inspiration'

/** Each from 0 to 100. */
export type Taste = Record<'dirt' | 'punch' | 'swing', number>

export interface OperatorRequest {
  /** Eight names of notes, or `rest`. */
  steps: string[]
  taste: Taste
  profile: InspirationProfile
  instruction: string
  checkpoint: string
}

const DEFAULT_INSTRUCTION =
  'Audition this bass phrase against the existing kick and make only the smallest mix adjustment needed for the groove.'

const enabledTraits = (profile: InspirationProfile) => profile.traits.filter(({ enabled }) => enabled)

export function operatorInstruction({
  steps,
  taste,
  profile,
  instruction,
  checkpoint,
}: OperatorRequest): string {
  return [
    'Act as my Ableton operator, not an autonomous songwriter.',
    'Make exactly one reversible change to the current Ableton set. Do not replace the song, rewrite other parts, flatten audio, or add unlicensed samples.',
    `My authored 8-step bass phrase is: ${steps.join(', ')}. Preserve these note choices and rests unless I explicitly ask otherwise.`,
    `Taste controls: dirt ${taste.dirt}/100, punch ${taste.punch}/100, swing ${taste.swing}/100.`,
    ...inspirationLines(profile),
    `Suggested starting translation from the tutorial cards: ${translationOf(taste)}. Gain-match before judging. These are starting points, not permission to change more than my instruction.`,
    `My instruction: ${instruction.trim() || DEFAULT_INSTRUCTION}`,
    `Create named checkpoints ${checkpoint}-A and ${checkpoint}-B, keep every device and clip editable, then report only what you changed in Ableton and what I should listen for.`,
  ].join('\n')
}

export function decisionText(decision: string, take: string, profile: InspirationProfile): string {
  const traits = enabledTraits(profile).map(({ id, weight }) => `${id}:${weight}`)
  return `In the current Ableton set, ${decision} for take ${take}. Attribute this taste reward to inspiration profile "${profileName(profile)}" with active traits ${traits.join(', ') || 'none'}. Change nothing else. Keep the result editable and report the exact checkpoint or parameters touched.`
}

function inspirationLines(profile: InspirationProfile): string[] {
  const traits = enabledTraits(profile).map(
    ({ label, weight, description }) => `${label} ${weight}/100: ${description}`,
  )
  return [
    `Inspiration profile: ${profileName(profile)}.`,
    `Private source notes for orientation only: ${profile.sourceNotes.trim() || 'none supplied'}.`,
    traits.length > 0
      ? `Enabled transferable traits: ${traits.join(' | ')}.`
      : 'No derived inspiration trait is active. Do not invent one.',
    'Use inspiration only as transferable musical traits. Never copy or recreate source audio, MIDI, melody, vocals, presets, arrangement, signature sounds, or identifiable passages.',
  ]
}

function translationOf({ dirt, punch, swing }: Taste): string {
  const { round } = Math
  return [
    `Saturator drive ${(1 + 0.07 * dirt).toFixed(1)} dB with Erosion at ${round(0.12 * dirt)}%`,
    `amp release ${round(200 - 1.5 * punch)} ms with about ${(4 + 0.04 * punch).toFixed(1)} dB kick ducking`,
    `1/16 groove amount ${swing === 0 ? 0 : round(35 + 0.45 * swing)}% with timing random no higher than ${round(0.12 * swing)}%`,
  ].join('; ')
}

import type { VoiceSettings } from '../../../types'
import { LIVE_INSTRUCTIONS, type VoiceConfigOptions } from '../session/config'

const INSTRUCTIONS = [
  'You are Nuvro, the voice of a desktop workbench.',
  'For every request to do something or to find something out, call run_agent_turn once, with the exact words of the user.',
  'Then say its answer in one or two short sentences. Never say that something is done unless the answer says so.',
].join(' ')

/** How the models are set up for a conversation about a project. */
export function voiceConfigOptions(
  { model, voice, speed }: VoiceSettings,
  projectName: string,
): VoiceConfigOptions {
  const liveIdentity = 'You are Nuvro.'
  const liveContext = `The user is in the project ${JSON.stringify(projectName)}.`
  // The live model has no setting for its speed.
  const livePaceInstruction = `Speak at ${speed} times your usual pace.`
  // The live model starts with these alone; the single texts reach it when they change.
  const liveInstructions = [liveIdentity, LIVE_INSTRUCTIONS, livePaceInstruction, liveContext].join(' ')
  return {
    model,
    instructions: `${INSTRUCTIONS} ${liveContext}`,
    activationMode: 'vad',
    outputMode: 'audio',
    audio: { input: { transcription: { model: 'gpt-4o-mini-transcribe' } }, output: { voice, speed } },
    session: { raw: { liveInstructions, liveIdentity, livePaceInstruction, liveContext } },
  }
}

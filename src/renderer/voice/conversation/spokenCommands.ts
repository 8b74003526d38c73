/** The few sentences that are about the conversation's own work. Each must be the whole sentence. */
import { MINUTE_MS } from '../../../lib/base/durations'
import { durationOf } from '../../../lib/voice/intent/dates/spokenDates'

const WHICH = '(?:(?:the|my|current) )?'
const CANCEL = new RegExp(
  `^(?:please )?(?:cancel|stop|abort) ${WHICH}(?:task|(?:agent|background) (?:task|work))$`,
)
const LEAD =
  "(?:(?:no|so|and|wait|hey|oh|ok|okay|hold on|never mind|(?:that is|that's) enough|please|just|stop|(?:can|could|would|will) you|you can|i(?:'d like| want| need) you to)[,.!]* )*"
const ITS_WORK =
  "it|that|this|working|everything|(?:(?:the|my|your|this|current) )*(?:task|work)|what you(?:'re| are) doing|doing (?:it|that|this)"
/** How people say stop in a hurry. */
const STOP = new RegExp(
  `^${LEAD}(?:(?:stop|cancel|abort)(?: (?:${ITS_WORK}|now|right now|immediately))*|don't do (?:it|that|this))$`,
)
/** How people ask for progress. */
const HOW_FAR = new RegExp(
  `^${LEAD}(?:status|(?:what is|what's|how is|how's) (?:the|your|my) (?:status|progress|task(?: going)?)|(?:are you|is (?:it|that|(?:the|my) task)) (?:still |already )?(?:done|ready|finished|busy|running|working)(?: on (?:it|that|this))?|how far are you|(?:how is|how's) it going|what are you (?:doing|working on))(?: (?:yet|now|right now))?$`,
)
const STATUS = new RegExp(
  `^(?:(?:(?:what is|what['’]s|check|show) ${WHICH})?task status|is ${WHICH}task (?:done|finished|still running))$`,
)
const AT_ONCE = '(?: (?:now|right now|for now|again))?'
const TEAM_LOOP = new RegExp(
  `^${LEAD}(?:(?:start|turn on|switch on|run(?= .* for .)) (?:the )?team loop|(?:turn|switch) (?:the )?team loop on)(?: for (?!now$)(.+?))?${AT_ONCE}$`,
)
const TEAM_LOOP_OFF = new RegExp(
  `^${LEAD}(?:(?:stop|pause|end|cancel|turn off|switch off) (?:the )?team loop|(?:turn|switch) (?:the )?team loop off)${AT_ONCE}$`,
  'i',
)
/** The whole sentence must fit: "run the tests of the team loop" is work on the project. */
const ABOUT_TEAM_LOOP =
  /^(?:(?:resume|run|is|what is|what's) )?(?:the )?team loop(?: (?:doing|status|state|health|running|paused|stuck|active))?$/i
const COURTESY =
  /^(?:(?:(?:hey|ok|okay),? )?nuvro,? |please,? )+|[,.!]+ (?:please|thanks|thank you)$| please$/gi

/** Transcripts add a final mark to what was said. */
const withoutFinalMark = (sentence: string): string => sentence.trim().replace(/[.!?]+$/, '')

export const plainSentence = (sentence: string) =>
  withoutFinalMark(sentence).toLowerCase().replace(/\s+/g, ' ')

export function parseVoiceTaskCommand(sentence: string): 'cancel' | 'status' | null {
  if (CANCEL.test(plainSentence(sentence))) return 'cancel'
  return STATUS.test(plainSentence(sentence)) ? 'status' : null
}

/** Stops the running task: as a turn of its own, "stop" would wait for that to end, or start an engine for nothing. */
export const saysStop = (sentence: string): boolean => STOP.test(plainSentence(sentence))

/** Counts only while a task runs: at other times "is it done?" may be about anything. */
export const asksHowFar = (sentence: string): boolean => HOW_FAR.test(plainSentence(sentence))

export function parseTeamLoopStart(sentence: string): { infinite: boolean; minutes?: number } | null {
  const [isStart, length] = TEAM_LOOP.exec(plainSentence(sentence)) ?? []
  if (!isStart) return null
  if (!length) return { infinite: true }
  const ms = durationOf(length)
  return ms ? { infinite: false, minutes: Math.ceil(ms / MINUTE_MS) } : null
}

/**
 * The request without polite words and final marks, as parsers take names and texts to the end of a sentence. The team
 * loop gets the name that they know.
 */
export function requestOf(sentence: string): string {
  const request = withoutFinalMark(sentence).replace(COURTESY, '').replaceAll('’', "'")
  if (TEAM_LOOP_OFF.test(request)) return 'pause the team hub loop'
  return ABOUT_TEAM_LOOP.test(request) ? request.replace(/team loop/i, 'team hub loop') : request
}

/** The few sentences that are about the conversation's own work. Each must be the whole sentence. */

const WHICH = '(?:(?:the|my|current) )?'
const CANCEL = new RegExp(
  `^(?:please )?(?:cancel|stop|abort) ${WHICH}(?:task|(?:agent|background) (?:task|work))$`,
)
const STATUS = new RegExp(
  `^(?:(?:(?:what is|what['’]s|check|show) ${WHICH})?task status|is ${WHICH}task (?:done|finished|still running))$`,
)
const TEAM_LOOP = /^(?:please )?(?:start|turn on|switch on) (?:the )?team loop(?: for (\d+) minutes?)?$/
const TEAM_LOOP_OFF = /^(?:please )?(?:stop|pause|turn off|switch off) (?:the )?team loop$/

/** A transcript ends in a mark that nobody has said. */
const withoutFinalMark = (sentence: string): string => sentence.trim().replace(/[.!?]+$/, '')

export const plainSentence = (sentence: string) =>
  withoutFinalMark(sentence).toLowerCase().replace(/\s+/g, ' ')

export function parseVoiceTaskCommand(sentence: string): 'cancel' | 'status' | null {
  if (CANCEL.test(plainSentence(sentence))) return 'cancel'
  return STATUS.test(plainSentence(sentence)) ? 'status' : null
}

export function parseTeamLoopStart(sentence: string): { infinite: boolean; minutes?: number } | null {
  const [isStart, minutes] = TEAM_LOOP.exec(plainSentence(sentence)) ?? []
  if (!isStart) return null
  return minutes ? { infinite: false, minutes: Number(minutes) } : { infinite: true }
}

/** What the parsers of actions are offered. The words that start the loop need their opposite, which they know by another name. */
export const actionSentence = (sentence: string): string =>
  TEAM_LOOP_OFF.test(plainSentence(sentence)) ? 'pause the team hub loop' : withoutFinalMark(sentence)

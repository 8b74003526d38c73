/** The few sentences that are about the conversation's own work. Each must be the whole sentence. */

const WHICH = '(?:(?:the|my|current) )?'
const CANCEL = new RegExp(
  `^(?:please )?(?:cancel|stop|abort) ${WHICH}(?:task|(?:agent|background) (?:task|work))$`,
)
const STATUS = new RegExp(
  `^(?:(?:(?:what is|what['’]s|check|show) ${WHICH})?task status|is ${WHICH}task (?:done|finished|still running))$`,
)
const TEAM_LOOP = /^(?:please )?(?:start|turn on|switch on) (?:the )?team loop(?: for (\d+) minutes?)?$/

/** A transcript ends in a mark that nobody has said. */
export const withoutFinalMark = (sentence: string): string => sentence.trim().replace(/[.!?]+$/, '')

const plain = (sentence: string) => withoutFinalMark(sentence).toLowerCase().replace(/\s+/g, ' ')

export function parseVoiceTaskCommand(sentence: string): 'cancel' | 'status' | null {
  if (CANCEL.test(plain(sentence))) return 'cancel'
  return STATUS.test(plain(sentence)) ? 'status' : null
}

export function parseTeamLoopStart(sentence: string): { infinite: boolean; minutes?: number } | null {
  const [isStart, minutes] = TEAM_LOOP.exec(plain(sentence)) ?? []
  if (!isStart) return null
  return minutes ? { infinite: false, minutes: Number(minutes) } : { infinite: true }
}

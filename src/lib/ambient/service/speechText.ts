/** Transcript lines, and what their words alone tell. A line is "- <time>  <text>". */

const STAMPED_LINE = /^-\s+(\S+)\s{2,}(.*)$/s

/** How long the application's own words can come back through the microphone. */
export const ECHO_WINDOW_MS = 30_000

export interface Utterance {
  text: string
  at: number
}

export const spokenText = (line: string): string => STAMPED_LINE.exec(line.trim())?.[2] ?? line.trim()

export const stampOf = (line: string): string | null => STAMPED_LINE.exec(line.trim())?.[1] ?? null

export const linesOf = (transcript: string): string[] => transcript.split('\n').filter(line => line.trim())

export const normalizeSpeakText = (text: string): string => text.toLowerCase().replace(/\W+/g, ' ').trim()

export function isDuplicateSpeak(text: string, previous: string): boolean {
  const [one, other] = [normalizeSpeakText(text), normalizeSpeakText(previous)]
  const isPart = (part: string, whole: string) => part.length > 8 && whole.includes(part)
  return one !== '' && (one === other || isPart(one, other) || isPart(other, one))
}

/** Whether the microphone heard the application itself. */
export function isSpokenEcho(heard: string, spoken: readonly Utterance[], now: number): boolean {
  const heardWords = new Set(wordsOf(heard).filter(word => word.length > 2))
  return spoken.some(({ text, at }) => {
    if (now - at > ECHO_WINDOW_MS) return false
    const said = wordsOf(text)
    const overlap = said.filter(word => heardWords.has(word)).length
    return (
      isDuplicateSpeak(heard, text) ||
      (overlap >= 4 && overlap / Math.min(heardWords.size, said.length) >= 0.75)
    )
  })
}

/** The transcriber sometimes repeats itself. */
export function isRepetition(line: string): boolean {
  const words = plainWords(spokenText(line))
  const half = words.length / 2
  if (half >= 1 && words.slice(0, half).join() === words.slice(half).join()) return true
  for (let width = 1; width <= Math.min(3, words.length / 3); width++) {
    const counts = new Map<string, number>()
    for (let start = 0; start + width <= words.length; start++) {
      const phrase = words.slice(start, start + width).join()
      const count = (counts.get(phrase) ?? 0) + 1
      if (count >= 3 && count * width >= 0.7 * words.length) return true
      counts.set(phrase, count)
    }
  }
  return false
}

/** Phrases without meaning, and what the transcriber hears in silence. */
const FILLER_LINES = new Set(
  `thank you, thank you very much, thank you so much, thanks, thanks for watching, thank you for watching,
  we ll see you next time, see you next time, you, bye, thanks for listening, thank you for listening,
  see you in the next video, see you in the next one, please subscribe, goodbye, bye bye, yes, yeah, yep, no, nope,
  okay, ok, oh, hmm, mm, um, uh, so, right, sure, wow, whoa, nice, cool, alright, all right`.split(/,\s+/),
)

export function isFillerLine(text: string): boolean {
  const isFiller = (part: string) => {
    const key = plainWords(part).join(' ')
    return !key || FILLER_LINES.has(key)
  }
  return isFiller(text) || text.split(/[.?!,…]+/).every(isFiller)
}

const wordsOf = (text: string) => normalizeSpeakText(text).split(' ')

const plainWords = (text: string): string[] => text.toLowerCase().match(/[a-z\d]+/g) ?? []

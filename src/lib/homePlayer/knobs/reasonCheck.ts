/** A small model tends to invent excuses. It is asked to find them in its own draft, and then to check each again. */
import type { ModelMessage } from '../helper/protocol'
import { verdictLine } from './modelText'

export const REASON_NOTE = "Olni may have added a reason you didn't give."

type Example = [request: string, written: string, verdict: string]

const REASON_CHECK_PROMPT = `You check a short email draft that an assistant wrote for its owner against what the owner asked for.
Does any sentence say why (a cause, an excuse or a motive behind the owner's answer or its timing) when the owner's own words give no such why?
Not a why: the owner's answer itself (a yes, a no, a time, an ask), facts the owner asked to pass on, thanks, greetings, good wishes and polite filler. A why that the owner gave, in the same or other words, is fine.
The draft's sentences are numbered. Answer only NONE, or ADDED with the numbers of the sentences that add a why, as in "ADDED 2" or "ADDED 1, 3".`

// biome-ignore format: one example a line
const REASON_EXAMPLES: Example[] = [
  ['say no to the panel', "I won't be able to join the panel. My schedule is packed that month.", 'ADDED 2'],
  ["tell her Monday, I'm away until then", "Monday works for me. I'm out of town until then.", 'NONE'],
  ['decline the dinner', "Thanks for inviting me. I can't make it. Have a lovely evening!", 'NONE'],
  ['accept the smaller plan', "We'll take the smaller plan. It fits our budget better.", 'ADDED 2'],
  ['turn down the offer nicely', "I'm going to pass on the offer. I wish you and the team all the best.", 'NONE'],
  ["cancel tomorrow, I'm sick", "I have to cancel tomorrow because I'm not well.", 'NONE'],
  ["say I'll send it Friday", "I'll send it on Friday, as I'm still waiting for the numbers.", 'ADDED 1'],
]

const REASON_VERIFY_PROMPT = `You compare one sentence from an email draft with what the owner asked for.
YES when the sentence gives no why at all (a plain answer, a fact to pass on, thanks, warmth, a wish), or when its why is already in the owner's words, even reworded.
NO only when it explains why with something the owner never said.
Answer YES or NO.`

const REASON_VERIFY_EXAMPLES: Example[] = [
  ["move it to 3, I'm at the dentist before", 'I have a dental appointment earlier that day.', 'YES'],
  ['say no to the call', "I'm swamped with other work this week.", 'NO'],
  ['decline the invite', 'Thank you so much for thinking of me.', 'YES'],
  ['pass on the upgrade', "It isn't in our budget this year.", 'NO'],
]

export const draftSentences = (body: string): string[] =>
  body
    .replace(/\s*\n\s*/g, ' ')
    .split(/(?<=[.!?])\s+/)
    .map(sentence => sentence.trim())
    .filter(Boolean)

export const reasonCheckMessages = (request: string, body: string): ModelMessage[] =>
  withExamples(REASON_CHECK_PROMPT, REASON_EXAMPLES, request, body, draft => {
    const numbered = draftSentences(draft).map((sentence, index) => `(${index + 1}) ${sentence}`)
    return `Draft: ${numbered.join(' ').slice(0, 1600)}`
  })

export const reasonVerifyMessages = (request: string, sentence: string): ModelMessage[] =>
  withExamples(
    REASON_VERIFY_PROMPT,
    REASON_VERIFY_EXAMPLES,
    request,
    sentence,
    written => `Sentence: ${written.trim().slice(0, 600)}`,
  )

/** The sentences that the answer names, counted from 0. */
export function readReasonVerdict(answer: string, sentenceCount: number): number[] | null {
  const line = verdictLine(answer)
  if (/^NONE/i.test(line)) return []
  const named = /^ADDED/i.test(line) ? (line.match(/\d+/g) ?? []).map(Number) : []
  const added = [...Array(sentenceCount).keys()].filter(index => named.includes(index + 1))
  return added.length > 0 ? added : null
}

export function readYesNo(answer: string): boolean | null {
  const word = /^[^\p{L}\p{N}]*(yes|no)\b/iu.exec(answer)?.[1]
  return word ? word.toLowerCase() === 'yes' : null
}

function withExamples(
  prompt: string,
  examples: Example[],
  request: string,
  written: string,
  show: (written: string) => string,
): ModelMessage[] {
  const question = (asked: string, text: string): ModelMessage => ({
    role: 'user',
    content: `Owner: "${asked.trim().slice(0, 400)}"\n${show(text)}`,
  })
  return [
    { role: 'system', content: prompt },
    ...examples.flatMap(([asked, text, verdict]): ModelMessage[] => [
      question(asked, text),
      { role: 'assistant', content: verdict },
    ]),
    question(request, written),
  ]
}

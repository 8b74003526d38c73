// What the stand-ins for the engines reply to the prompts of ambient listening.
import { script } from './script.js'

export const DEEP_PROMPT = 'You are the slow, careful half of a voice companion'

/** By the first words of a prompt. */
export const ambientReplies = ({ stream, print, sleeps }) => ({
  'You are a calm voice companion'() {
    const { answer = 'It is a quarter past nine.' } = script()
    return answer === 'hangs' ? sleeps() : stream(answer)
  },
  [DEEP_PROMPT]: (_, prompt) => print(deepReply(prompt)),
  'These lines are things someone said out loud'(_, prompt) {
    const heard = prompt.split('\n\n').at(-1).replace(/^/gm, '- ')
    print(script().summary ?? `## Ideas\n\n### What came up\nAll that was said.\n${heard}`)
  },
})

export function deepReply(prompt) {
  const last = prompt.trim().split('\n').at(-1).split('  ').at(-1)
  const { decision = { ideas: [{ title: last, why: 'It came up last.', lines: [last] }] } } = script()
  return `Here it is:\n\`\`\`json\n${JSON.stringify(decision)}\n\`\`\``
}

/** Questions that an agent asks the person, and the message that answers them. */
import { listOf, recordOf } from '../../../../lib/base/json/fields'
import { lineStart } from '../../../../lib/base/text/plainText'
import type { AskQuestionChoice } from '../../../../types'
import { shortHead } from './cutText'

const MOST_QUESTIONS = 4
const MOST_OPTIONS = 6
const LONGEST_TYPED = 300

/** What the person chose: `message` goes to the agent, `label` stays in the chat. */
export interface Reply {
  message: string
  label: string
}

export function askQuestionChoices(input: unknown): AskQuestionChoice[] {
  return listOf(recordOf(input).questions)
    .map(recordOf)
    .map(entry => ({
      question: cut(entry.question, 200),
      header: cut(entry.header, 24),
      multiSelect: entry.multiSelect === true,
      options: optionsOf(entry.options),
    }))
    .filter(({ question }) => question)
    .slice(0, MOST_QUESTIONS)
}

const optionsOf = (options: unknown): AskQuestionChoice['options'] =>
  listOf(options)
    .map(option => (typeof option === 'object' && option ? recordOf(option) : { label: option }))
    .map(({ label, description }) => ({ label: cut(label, 60), description: cut(description, 140) }))
    .filter(({ label }) => label)
    .slice(0, MOST_OPTIONS)

/** Nothing as long as a question has no answer. `picked` and `typed` have one entry for each question. */
export function askQuestionAnswer(
  choices: readonly AskQuestionChoice[],
  picked: readonly (readonly string[] | undefined)[],
  typed: readonly (string | undefined)[] = [],
): Reply | undefined {
  const answers = choices.map(({ options, multiSelect }, index) => {
    const labels = (picked[index] ?? []).filter(label => options.some(option => option.label === label))
    const own = lineStart(typed[index], LONGEST_TYPED)
    if (multiSelect) return [...labels, own].filter(Boolean).join(', ')
    return own || labels[0] || ''
  })
  if (answers.length === 0 || answers.includes('')) return
  return {
    message: choices.map(({ question }, index) => `${question}\nMy answer: ${answers[index]}`).join('\n\n'),
    label: answers.join(' · '),
  }
}

/** What such a message answered, in short. Other words of the person stay as they are. */
export const answersIn = (message: string): string =>
  Array.from(message.matchAll(/^My answer: (.+)$/gm), ([, answer]) => answer).join(' · ') || message

const cut = (value: unknown, longest: number) => (typeof value === 'string' ? shortHead(value, longest) : '')

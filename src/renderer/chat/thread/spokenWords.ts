import { withoutMarkdown } from '../../../lib/base/text/plainText'
import type { Message } from '../../../types'

/** A reply as it is heard. What stands on a card is part of it: an engine may do nothing but ask. */
export const spokenWords = ({ text = '', toolCalls = [] }: Message): string =>
  [
    text,
    ...toolCalls.flatMap(({ plan = '', choices = [] }) => [
      plan,
      ...choices.map(({ question, options }) =>
        [question, options.map(({ label }) => label).join(', ')].join('\n'),
      ),
    ]),
  ]
    .map(part => withoutMarkdown(part).trim())
    .filter(Boolean)
    .join('\n')

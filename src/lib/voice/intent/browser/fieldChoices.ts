/** Fields that hold a choice instead of a text: dropdowns, checkboxes, radio buttons and steppers. */
import { cleanName, cleanText, strip, stripCourtesy, trimQuotes } from '../grammar/cleanUp'
import { numberAt } from '../grammar/numbers'
import { type Heard, lookUp, parser } from '../grammar/parser'
import { firstMention, mentions, removeMentions } from '../grammar/phrase'
import { credentials, fieldSafety, sensitive, shortSafety } from '../grammar/refusals'
import { called, named, notAName } from './fieldPhrases'

const focusedSafety = [...shortSafety, ...sensitive]
const namedSafety = [...shortSafety, ...credentials]

const focused = 'FOCUSED [browser|page]'
const choose = '(choose|select|pick|set)'
const radio = 'radio [button|option|control]'
const checkable = 'checkbox|switch|toggle|checkable'
const off = 'uncheck|untick|(turn|switch|set) off|disable'
const on = 'check|tick|(turn|switch|set) on|enable'
const flip = 'toggle|flip|change'
const checkVerb = `(${off}|${on}|${flip})`
const stepVerb = 'increase|increment|raise|bump up|decrease|decrement|lower|bump down'
const amount = 'AMOUNT [times?|steps?]'

const optionText = cleanText('OPTION|value|FIELD|CHOICE|the WORD (OPTION|one)', 160)
const dropdownName = cleanName(`${notAName}|OPTION|value|CHOICE`)
const optionDirection = lookUp({ next: 'next', previous: 'previous|prev|prior|up|back' })

export const fieldChoiceParsers = [
  parser('step_browser_focused_field_option', {
    needs: ['FOCUSED [browser|page|form] (FIELD|CHOICE)|(FIELD|CHOICE) [is] FOCUSED', 'OPTION|CHOICE'],
    refuses: fieldSafety,
    fields: { direction: optionStepOf },
  }),
  parser('step_browser_named_field_option', {
    says: named(
      '[choose|select|pick|go to] [the] (next|previous|prev|prior|down|up|forward|back) OPTION (in|from|for)',
      '$.',
      'CHOICE',
    ),
    refuses: [...fieldSafety, 'FOCUSED'],
    fields: {
      // Stepping through such a dropdown could cost money. The other risky words are refused in the whole sentence.
      query: heard => (mentions(heard.captured, 'subscribe|charge') ? null : dropdownName(heard)),
      direction: optionStepOf,
    },
  }),
  parser('set_browser_focused_field_option', {
    says: [
      `${choose} [the] ${focused} CHOICE (OPTION [to|as|with]|to|as|with) <text> $.`,
      `${choose} [the] ${focused} FIELD OPTION [to|as|with] <text> $.`,
      `(choose|select|pick) <text> (in|from|for) [the] ${focused} (CHOICE|FIELD)`,
    ],
    refuses: focusedSafety,
    fields: { text: optionText },
  }),
  parser('set_browser_named_field_option', {
    says: [
      `${choose} [the] [browser|page|form] CHOICE NAMING <query:word> [OPTION|value] [to|as|with] <text> $.`,
      `${choose} [the] <query> CHOICE [ON-PAGE] (to|as|with) <text> $.`,
      ...named(`${choose} <text> (in|from|for)`, '$.', 'CHOICE'),
    ],
    // A step that was declined must not become the option "the next option".
    refuses: [...namedSafety, 'FOCUSED', '(next|previous) OPTION (in|from|for)'],
    fields: { query: dropdownName, text: optionText },
  }),
  parser('select_browser_focused_radio', {
    needs: [`${focused} radio|${radio} [is] FOCUSED`, `${choose}|check`],
    refuses: focusedSafety,
  }),
  parser('select_browser_named_radio', {
    says: named(choose, '$', radio),
    refuses: namedSafety,
    fields: { query: cleanName(`${notAName}|${radio}`) },
  }),
  parser('toggle_browser_focused_checkable', {
    needs: [`${focused} (${checkable}|control|field|input)|(checkbox|switch|toggle) [is] FOCUSED`],
    // "Is the focused switch on" and "the focused toggle" have no verb.
    refuses: [...focusedSafety, '^(is|was|what|which)'],
    when: sentence => mentions(removeMentions(sentence, `(the|this|${focused}) toggle`), checkVerb),
    fields: { checked: ({ sentence }) => checkedBy(sentence) },
  }),
  parser('toggle_browser_named_checkable', {
    says: [
      `${checkVerb} ${called(`${checkable}|control`)} $`,
      `${checkVerb} [the] <query> (${checkable}) [ON-PAGE] $`,
    ],
    refuses: namedSafety,
    fields: {
      query: cleanName(`${notAName}|${checkable}`),
      checked: ({ sentence }) => checkedBy(firstMention(sentence, checkVerb) ?? ''),
    },
  }),
  parser('step_browser_focused_field', {
    needs: [`${focused} STEPPABLE|STEPPABLE [is] FOCUSED`],
    refuses: focusedSafety,
    fields: { direction: stepDirectionOf, count: stepCountOf },
  }),
  parser('step_browser_named_field', {
    says: [
      `(${stepVerb}|step [up|down]) ${called('STEPPABLE')} $`,
      `(${stepVerb}) [the] <query> STEPPABLE [ON-PAGE] [[by] ${amount}] $`,
      `step [the] <query> STEPPABLE (up|down) [[by] ${amount}] $`,
    ],
    // "Increase the padding of the search box" is work on a page.
    refuses: [...namedSafety, 'of (the|this|that|our|my|an?|every|each|all)'],
    fields: {
      query: cleanName(`${notAName}|STEPPABLE`, [
        trimQuotes,
        stripCourtesy,
        strip(`(up|down) [[by] ${amount}] $`, `by ${amount} $`),
      ]),
      direction: stepDirectionOf,
      count: stepCountOf,
    },
  }),
]

function optionStepOf(heard: Heard) {
  return optionDirection(heard) ?? (mentions(heard.sentence, 'down|forward') ? 'next' : null)
}

/** Undefined flips the switch. */
function checkedBy(words: string): boolean | undefined {
  if (mentions(words, off)) return false
  return mentions(words, on) || undefined
}

function stepDirectionOf({ sentence }: Heard) {
  const isUp = mentions(sentence, 'increase|increment|raise|up')
  if (isUp === mentions(sentence, 'decrease|decrement|lower|down')) return null
  return isUp ? 'up' : 'down'
}

function stepCountOf({ sentence }: Heard) {
  const count = numberAt(sentence, 'AMOUNT-DIGITS') ?? numberAt(sentence, 'AMOUNT-WORD')
  return count === 1 ? undefined : count
}

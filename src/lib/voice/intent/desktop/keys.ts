/** Single keys, the page keys and typing into the front app. */
import { cleanText } from '../grammar/cleanUp'
import { repeatCount } from '../grammar/numbers'
import { type Heard, lookUp, parser } from '../grammar/parser'
import { mentions } from '../grammar/phrase'
import {
  chatWork,
  describedText,
  harmful,
  paying,
  secondWishForIt,
  sensitive,
  shell,
} from '../grammar/refusals'
import { appNames } from './opening'

const key = (name: string) =>
  `^(press|hit|tap) [the] (${name}) [key] [once|twice|(N|AMOUNT-WORD) times?] DONE`
const arrow = (side: string) => key(`${side} [arrow]|arrow ${side}`)
const count = (heard: Heard) => (repeatCount(heard) > 1 ? repeatCount(heard) : undefined)

export const keyParsers = [
  parser('press_key', {
    fields: {
      target: lookUp({
        escape: key('escape|esc'),
        enter: key('enter|return'),
        backspace: key('back~space'),
        tab: key('tab'),
        space: key('space|space~bar'),
        arrow_left: arrow('left'),
        arrow_right: arrow('right'),
        arrow_down: arrow('down'),
        arrow_up: arrow('up'),
      }),
      count,
    },
  }),
  parser('scroll_page', {
    // "The banner at the top of the page is wrong" asks for nothing.
    needs: ['^(scroll|[press|hit] page|move (up|down)|go|jump|take me|top|bottom)'],
    // "Go to the top customers" and "scroll down to the prices" name another place.
    refuses: [
      ...harmful,
      '(top|bottom) {not FOLLOWER} WORD',
      '(top|bottom) of (the|this|my|our|an?) {not current|page|site|website|tab|window|document|screen|list} WORD',
      '(up|down) {not FOLLOWER|slowly|further|more|page|pages} WORD',
      '(up|down) (to|until|the {not page|window|document}|for)',
    ],
    fields: {
      target: lookUp({
        down: '(scroll [back]|page) down|(move|go) down [the] page',
        up: '(scroll [back]|page) up|(move|go) up [the] page',
        top: '(scroll|go|jump) to [the] top|top of [the] page',
        bottom: '(scroll|go|jump) to [the] bottom|bottom of [the] page',
      }),
      count,
    },
  }),
]

/**
 * Accepts any words as the text, though the front app may be a terminal. What a field's parser declined stays declined.
 */
export const typeTextParser = parser('type_text', {
  says: [
    '^(type [in]|enter|insert) [[the] text] <text> [(into|in) (this|the|current) (field|box|input|text field)] $.',
  ],
  refuses: [
    // "Type check the project", "type the arguments" and "insert a divider" are work on the project.
    '^type (of|safe|safety|checks?|checking|errors?|annotations?|definitions?|guards?|hints?|annotate|in the|it|everything)|as an? WORD $.',
    `^type (the|this|that|these|those|all|each|every|our) [WORD] [WORD] (types|${chatWork.join('|')})`,
    '^type (up|out|an? [WORD] [WORD] (email|mail|message|letter|reply|note|list|report|summary|intro|introduction|text|paragraph|description|headline|title|answer|comment|post|draft|story|poem))',
    '^(enter|insert) (an?|the|another|some|more) {not text}',
    `^(type|enter|insert) (${describedText})`,
    `(in|into) (${appNames}) DONE`,
    secondWishForIt,
    ...shell,
    ...sensitive,
    ...paying,
    'sudo|rm|and then|(and|then) (send|submit)|(press|hit) (enter|return) DONE|into WORD DONE',
    'CLIPTEXT|FOCUSED-FIELD|FIELD NAMING|(in|into|at|to|of|on) the {not text field} WORD [WORD] [WORD] FIELD',
  ],
  // "Insert a table into the readme" is work on the readme.
  when: sentence =>
    !mentions(sentence, '^(enter|insert)') ||
    !mentions(
      sentence,
      '(in|into|to|on|above|below|after|before) (the|my|our|an?) {not text field|field|box|input}',
    ),
  fields: { text: cleanText('[the] text|(this|the|current) field', 240) },
})

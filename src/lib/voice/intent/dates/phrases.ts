/** How people say days and times. Each list runs from the most particular phrase to the loosest, and the first that fits is read. */
import { NUMBER, ORDINAL } from '../grammar/numbers'

export const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']

const months =
  'jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?'
const month = `(?<month>${months})\\b`
const year = '(?:,? (?<year>20\\d\\d)\\b)?'
const weekday = `(?<weekday>${WEEKDAYS.join('|')})\\b`
const dayOfDate = `(?:on )?(?:${weekday},? )?`
const part = '(?: (?<part>morning|afternoon|evening|night)\\b)?'
const hour = `(?<hour>${NUMBER})`
const half = '(?: ?(?<half>[ap])(?:\\.? ?)m\\b\\.?)'
/** "At one of the doors" tells no time, and "the second draft" no day. */
const end = `(?= ?(?:$|[?.!,]|(?:to|and|on|in|at|sharp|please|today|tonight|tomorrow|this|next|${WEEKDAYS.join('|')})\\b))`

export const AMOUNT = `(?:half an hour|(?:${NUMBER}|an?) (?:minute|min|hour|hr|day|week)s?\\b(?: and a half\\b)?)`

export const DURATION = `${AMOUNT}(?:(?:,| and|, and) ${AMOUNT})*`

const phrases = (...sources: string[]) => sources.map(source => new RegExp(`\\b(?:${source})`, 'i'))

export const PERIODS = phrases(
  `(?:in|^for) (?<ahead>${DURATION})(?! (?:before|after|earlier)\\b)`,
  `(?<ahead>${DURATION}) from now\\b`,
)

export const DAYS = phrases(
  `${dayOfDate}(?:the )?(?<date>${ORDINAL}|\\d{1,2})(?: of)? ${month}${year}`,
  `${dayOfDate}${month} (?:the )?(?<date>${ORDINAL}|${NUMBER})(?!:| ?[ap]\\.?m\\b)${year}`,
  `(?:for )?(?:(?:next|this|coming) (?=\\w+day\\b))?${dayOfDate}the (?<date>${ORDINAL})${end}`,
  '(?:on )?(?<iso>20\\d\\d-\\d\\d-\\d\\d)\\b',
  `(?:the )?(?<overmorrow>day after tomorrow)\\b${part}`,
  `(?<tomorrow>tomorrow)\\b${part}`,
  `(?<today>today|tonight|this(?= (?:morning|afternoon|evening)\\b))\\b${part}`,
  `(?:on )?${weekday}${part} (?<week>next week)\\b`,
  `(?<week>next week) (?:on )?${weekday}${part}`,
  `(?:on )?(?:(?:(?<next>next)|this|coming) )?${weekday}${part}(?! (?:week|after)\\b)`,
  '(?<week>next week)\\b',
)

export const TIMES = phrases(
  `(?:at )?(?<minute>half|(?:a )?quarter|(?<=\\bat )${NUMBER}(?: minutes)?) (?<side>past|to) ${hour}${half}?`,
  `(?:at )?${hour}:(?<minute>\\d\\d)\\b${half}?`,
  `(?:at )?${hour}(?: (?<minute>${NUMBER}))?${half}`,
  `at (?<hour>\\d{1,2})\\b(?![:.]\\d| (?:and|or) \\d)(?: (?<minute>\\d\\d)\\b| o'? ?clock\\b)?`,
  `at ${hour}(?: (?<minute>${NUMBER}))?(?: o'? ?clock)?${end}`,
  '(?:at )?(?<noon>noon|midday)\\b',
)

export const PARTS_OF_DAY = phrases('(?:in the|at) (?<part>morning|afternoon|evening|night)\\b')

/** Words that tell of a second time, or of one that the lists don't know. */
export const LEFT_OVER = phrases(
  `(?:at|by|before|after|around|until|till) (?:about |around )?(?:${NUMBER}|noon|midday|midnight|half|quarter)\\b`,
  `(?:on|in|by|before|until|next|this|end of) (?:the )?(?:${ORDINAL}|(?:${months}|month|year|quarter|weekend)\\b)`,
  '(?:in|within|after) (?:[\\w-]+ ){1,5}(?:minute|hour|day|week|month|year)s?\\b',
  `(?:half|quarter) (?:past|to|of)\\b|(?:and|or) ${NUMBER}$`,
  `${AMOUNT} (?:before|after|earlier)\\b`,
  '(?:every|each|fortnight|midnight|weekend|after next)\\b',
  `\\d+(?:[:/]\\d+| ?[ap]\\.?m)\\b|${NUMBER} o'? ?clock\\b`,
  '(?:daily|weekly|monthly|yearly|hourly|later|soon)$',
)

/** Moving the focus on the page: to the first or next of a sort, or to something by its name. */
import { cleanName, strip, stripPlace, trimQuotes } from '../grammar/cleanUp'
import { type Heard, lookUp, parser, type Reader } from '../grammar/parser'
import { mentions } from '../grammar/phrase'
import { pageSafety, sensitive, shortSafety } from '../grammar/refusals'
import { notAName } from './fieldPhrases'

const placeCursor = '(place|put) [the] cursor (in|into|on|at)'
const headingNoun = '(heading|section heading|section|h1|h2|h3|h4|h5|h6)'
/** Asks for a heading that doesn't exist yet: "focus on a shorter heading". */
const someHeading = `(an?|another) [WORD] ${headingNoun}`
const levels = { h1: 'h~1', h2: 'h~2', h3: 'h~3', h4: 'h~4', h5: 'h~5', h6: 'h~6' }
const anyLevel = Object.values(levels).join('|')
const landmark = 'landmarks?|regions?'
const controlSafety = [...shortSafety, 'authorize', ...sensitive]

const fieldName = cleanName(
  notAName,
  [stripPlace, strip('FIELD|CHECKABLE|form|page|browser|QUAL|the|an?')],
  80,
)

const namedLandmark = lookUp({
  main: 'main',
  navigation: 'navigation|nav|menu',
  search: 'search (landmark|region)|site search',
  banner: 'banner|header',
  contentinfo: 'content~info|footer',
  complementary: 'sidebar|aside|complementary',
  form: 'form (landmark|region)',
  first_landmark: landmark,
  region: 'section',
})

const namedHeading = parser('focus_browser_named_heading', {
  says: [
    `FOCUS-OR-MOVE [the] [browser|page] ${headingNoun} NAMING <query> $`,
    `FOCUS-OR-MOVE [the] <query> ${headingNoun} [ON-PAGE] $`,
  ],
  refuses: [...pageSafety, someHeading],
  fields: {
    query: cleanName(`headings?|sections?|page|browser|active|first|next|previous|prev|${anyLevel}`, [
      trimQuotes,
      stripPlace,
      strip('for me|please'),
    ]),
  },
})

// "The button called Next" is a name, so the parsers by position leave every sentence with a naming word alone.
export const pageFocusParsers = [
  parser('focus_browser_form_field', {
    needs: [`^(FOCUS|${placeCursor})`, 'FIELD|form (errors?|issues?|problems?)'],
    refuses: [...shortSafety, 'NAMING'],
    fields: {
      target: firstOrNext(
        lookUp({
          invalid: 'invalid|errors?|issues?|problems?|wrong|blocking|blocked',
          required: 'required',
          empty: 'empty|blank|unfilled|missing',
        }),
      ),
    },
  }),
  parser('focus_browser_page_control', {
    needs: ['^(FOCUS)', 'first|next'],
    refuses: [...controlSafety, 'NAMING'],
    fields: {
      target: firstOrNext(lookUp({ button: 'buttons?', link: 'links?', control: 'controls?|elements?' })),
    },
  }),
  parser('focus_browser_control', {
    says: [
      'FOCUS [the] [browser|page] (FIELD|CHECKABLE) NAMING <query> $',
      `${placeCursor} [the] <query> [FIELD|CHECKABLE] [ON-PAGE] $`,
      'FOCUS [the] <query> (FIELD|CHECKABLE) [ON-PAGE] $',
    ],
    refuses: shortSafety,
    fields: {
      query: heard => {
        const name = fieldName(heard)
        return name && name.length >= 2 ? name : null
      },
    },
  }),
  parser('focus_browser_named_page_control', {
    says: ['FOCUS [the] [browser|page] CONTROL NAMING <query> $', 'FOCUS [the] <query> CONTROL [ON-PAGE] $'],
    refuses: controlSafety,
    fields: { query: cleanName('CONTROL|page|browser') },
  }),
  // A landmark that is called one comes before a heading of that name: "the main content section".
  landmarkParser(`${landmark}|main content|content~info|page (header|footer)`),
  parser('focus_browser_heading', {
    needs: ['^(FOCUS-OR-MOVE)', 'headings?|h1|h2|h3|h4|h5|h6'],
    refuses: [...pageSafety, 'NAMING', someHeading],
    fields: { target: headingOf },
  }),
  namedHeading,
  landmarkParser(),
]

function firstOrNext<Sort extends string>(sortOf: Reader<Sort>): Reader<`${'first' | 'next'}_${Sort}`> {
  return heard => {
    const sort = sortOf(heard)
    return sort && `${mentions(heard.sentence, 'next') ? 'next' : 'first'}_${sort}`
  }
}

function headingOf({ sentence, now }: Heard) {
  const digit = /\bh ?([1-6])\b/i.exec(sentence)?.[1]
  const level = digit && (`h${digit}` as keyof typeof levels)
  if (mentions(sentence, 'next')) return level ? (`next_${level}` as const) : 'next_heading'
  if (level) return level
  return mentions(sentence, 'first') || !namedHeading(sentence, now) ? 'first_heading' : null
}

function landmarkParser(...needs: string[]) {
  return parser('focus_browser_landmark', {
    needs: ['^(FOCUS-OR-MOVE)', ...needs],
    // "Focus on the main problem" is advice.
    refuses: [
      ...pageSafety,
      someHeading,
      // Only the first section can be found.
      '(second|third|fourth|fifth|last) [WORD] section|section (N|AMOUNT-WORD)',
      '(main|navigation|nav|banner|header|footer|sidebar|aside|section) {not FOLLOWER|content|landmark|region|section|area|part|menu|navigation|bar|heading} WORD',
    ],
    when: sentence =>
      !mentions(sentence, 'ANYFIELD|CONTROL') ||
      mentions(
        sentence,
        'landmark|region|section|main content|navigation|nav|banner|header|footer|contentinfo|sidebar|complementary',
      ),
    fields: {
      target: ({ sentence }) => {
        if (mentions(sentence, landmark) && mentions(sentence, 'next')) return 'next_landmark'
        if (mentions(sentence, landmark) && mentions(sentence, 'first')) return 'first_landmark'
        return mentions(sentence, 'menu bar') ? null : namedLandmark({ sentence })
      },
    },
  })
}

/** Searching the front app, the Finder, Spotlight, the menus and the web. */
import { cleanText, strip, stripCourtesy, trimQuotes } from '../grammar/cleanUp'
import { parser } from '../grammar/parser'
import { chatWork, secondWish, secondWishForIt, sensitive, severalSteps } from '../grammar/refusals'

const search = '(search|find|look for)'
const area = '(this|the) (page|document|window|screen)'
const finder = '([the] finder|current finder (folder|window))'
const mac = '(spotlight|(my|this|the) mac)'
const start = 'open|launch|run|start|submit'
/** Searching for these words would find nothing useful. */
const judged = 'typos?|mistakes?|errors?|something|duplicates?|alternatives?|an? better'

export const searchParsers = [
  parser('finder_search', {
    says: [
      `${search} ${finder} [for] <query> $`,
      `${search} [for] <query> (in|inside) ${finder}`,
      'finder search [for] <query> $',
    ],
    refuses: [...severalSteps, secondWishForIt, `(${start}) (it|that|the (result|file|folder|item))`],
    fields: { query: cleanText(finder, 120) },
  }),
  parser('spotlight_search_query', {
    says: [
      `${search} ${mac} [for] <query> $`,
      `(open|show|focus) [mac] spotlight [and] ${search} [for] <query> $`,
      'spotlight search [for] <query> $',
    ],
    refuses: [...severalSteps, secondWishForIt, `(${start}) (it|that|the result)`],
    fields: { query: cleanText(mac, 120, [stripCourtesy]) },
  }),
  parser('menu_search_query', {
    says: [
      `${search} [the] [app] (menus?|help menu) [for] <query> $`,
      `(open|show) [the] [app] [help] menu search [and] ${search} [for] <query> $`,
      'menu search [for] <query> $',
    ],
    refuses: [
      ...severalSteps,
      secondWishForIt,
      `(${start}|execute|click|choose|select|press|hit) (it|that|the (result|command|menu item))`,
    ],
    fields: { query: cleanText('menus?|(help|app) menu', 120, [stripCourtesy]) },
  }),
  parser('find_in_page', {
    says: [
      `${search} [for] <query> (on|in) ${area}`,
      `${search} (on|in) ${area} [for] <query> $`,
      `(find|search) ${area} [for] <query> $`,
      '(page|document) search [for] <query> $',
    ],
    // "Find a text on this page that is too long" names no word to search for.
    refuses: [
      ...severalSteps,
      secondWishForIt,
      judged,
      '^(find|look for) (an?|all|any|every)|(find|search) and',
      'that (is|are)|where (we|i)',
    ],
    fields: {
      query: cleanText('[this] page|document|window|screen', 120, [
        strip('^the (words?|text|phrase)'),
        trimQuotes,
        stripCourtesy,
      ]),
    },
  }),
]

const googleProducts =
  'ads|analytics|auth|oauth|log~in|sign~in|account|api|apis|calendar|chrome|cloud|docs?|drive|fonts?|forms?|maps?|meet|pay|play|sheets?|tag'

const nothingNamed =
  '(the|it|that|this|these|those|them|him|her|for|again|more|harder|better|everything|everywhere) [again|up|online|for]'

/** Accepts any words as the query, which leave this computer: so only when asked outright, and never a secret. */
const webSearch = (asked: string, ...refusals: string[]) =>
  parser('search_web', {
    says: [`^(${asked}) [for] <query> $.`],
    refuses: [
      ...refusals,
      ...sensitive,
      `${search} ${mac}`,
      secondWishForIt,
      // "Google is slow today" and "search engines don't find us" ask for nothing.
      `google (${googleProducts}|is|was|has|does|doesn't|can't|says|bought|wants|needs|keeps)`,
      `search (${finder}|${area}|[the] [app|help] menus?)`,
      '(search|look up|in|on|from|through) (the|this|my|our) [last|previous|other] (clipboard|code|repo|repository|project|files?|folders?|downloads|desktop|documents?|email|mail|inbox|chats?|conversation|notes|contacts|photos|pictures|lists?|reports?|text|sheets?|spreadsheet|slides?|docs?|documentation|readme|wiki|logs?|app)',
    ],
    fields: {
      query: cleanText(`google|the web|internet|browser|${nothingNamed}`, 180, [
        strip('(on|in) (google|the web|the internet)'),
        stripCourtesy,
      ]),
    },
  })

export const webSearchParser = webSearch(
  'search [the] (web|internet|google)|google|find online|web search',
  ...severalSteps,
)

/** "Search for unused imports" is about the project, and "search the invoices for Ann" names its own place. */
export const looseSearchParser = webSearch(
  'search|look up',
  ...chatWork,
  secondWish,
  '^search (is|was|are|and|in|through|results?|engines?|volume|everywhere|properly|a bit|bar|box|field)|^look up (at|to|from|and)|(we|i|you) WORD',
  '^search {not for} WORD [WORD] [WORD] [WORD] for',
  '(all|every|each|my|our) WORD|users?|usages?|references|occurrences|todos?|where we',
  judged,
  "files?|'s [phone|email|home] (number|address|email|birthday)",
)

/** Saying or copying what the front tab of the person's browser holds. Narrow phrasings stand before wide ones. */
import { asksToCopy, parser, type Rule } from '../grammar/parser'
import {
  clicking,
  clipboard,
  harmful,
  pageSafety,
  purchase,
  readOnly,
  saving,
  sensitive,
  severalSteps,
  shell,
  shortSafety,
  typing,
  without,
} from '../grammar/refusals'

const reading = [...severalSteps, ...readOnly]
/** "Copy the table to the new page" changes a page. */
const elsewhere = '(to|into|onto) (the|an?|another|every) {not clipboard}'
const copying = [...severalSteps, ...pageSafety, elsewhere]
const copyingLists = [...severalSteps, ...harmful, 'open', ...clicking]
const aboutTabs = [
  ...severalSteps,
  ...harmful,
  ...clicking,
  'tap',
  ...typing,
  ...purchase,
  'authorize',
  ...sensitive,
]

const tell = '(read|show|tell me|describe|SUMMARISE)'
const inView = '(visible|ON-SCREEN|in view)'
const visibleText = `[the] (${inView}|viewport) [browser|page] (text|copy|content|words)`
const context = '(context|summary|title (and|plus) url|url (and|plus) title)'
const tables = '[data] tables?|grid'
const images = 'images?|pictures?|photos?|media|visuals?'
const headings = 'headings?|outline|section titles?'
const controls = 'controls?|buttons?|[form] fields?|inputs?'
const formValues = '(form|field) values?|(form|draft) summary'
const errors = 'errors?|validation [errors?]|invalid fields?|missing required fields?'
const faultyFields = 'invalid fields|missing required fields|required fields?'
const messages = 'alerts?|toasts?|notifications?|banners?|snackbars?|[status|page] messages?|errors?'
const landmarks = '[page|browser] (landmarks?|regions?)|semantic regions?'

export const pageCopyParsers = [
  parser('copy_browser_markdown_link', {
    says: [
      'copy THE-PAGE [as] [a] markdown link',
      'copy [a] markdown link (for|to|of) THE-PAGE',
      'put THE-PAGE markdown link CLIP',
    ],
    refuses: [...severalSteps, ...shell],
  }),
  parser('copy_browser_page_selection', {
    needs: ['(selected|highlighted) (text|selection)', 'PAGE'],
    when: asksToCopy,
    refuses: without(copying, ...saving),
  }),
  parser('copy_browser_viewport_text_summary', {
    says: [`copy ${visibleText}`, `put ${visibleText} CLIP`, `copy [WHATS] ${inView} (on|in) ANY-PAGE`],
    refuses: copying,
  }),
  parser('copy_browser_tables_summary', {
    needs: [tables, 'PAGE'],
    when: asksToCopy,
    refuses: without(copying, ...saving),
  }),
  parser('copy_browser_images_summary', { needs: [images, 'PAGE'], when: asksToCopy, refuses: copying }),
  parser('copy_browser_links_summary', {
    says: [
      'copy THE-PAGE (links|links? summary)',
      'copy [the] links (on|from|in) THE-PAGE',
      'put THE-PAGE links [summary] CLIP',
    ],
    refuses: copyingLists,
  }),
  parser('copy_browser_headings_summary', {
    says: [
      `copy THE-PAGE (${headings})`,
      `copy [the] (${headings}) (on|from|of|in) THE-PAGE`,
      `put THE-PAGE (${headings}) CLIP`,
    ],
    refuses: copyingLists,
  }),
  parser('copy_browser_form_errors_summary', {
    says: [
      `copy [the] [QUAL] [browser|page] [form] (${errors}|required field summary)`,
      `put THE-PAGE [form] (${errors}) CLIP`,
    ],
    refuses: shortSafety,
  }),
  parser('copy_browser_form_summary', {
    says: [
      `copy [the] [QUAL] [browser|page] (${formValues}|forms? {not fields?})`,
      `put THE-PAGE (forms?|${formValues}) CLIP`,
    ],
    refuses: shortSafety,
  }),
  parser('copy_browser_controls_summary', {
    says: [
      `copy THE-PAGE (${controls})`,
      `copy [the] (${controls}) (on|from|of|in) THE-PAGE`,
      `put THE-PAGE (${controls}|controls summary) CLIP`,
    ],
    refuses: [...copyingLists, ...typing, ...sensitive],
  }),
  parser('copy_browser_text_excerpt', {
    says: [
      'copy THE-PAGE (text|content|body|excerpt)',
      'copy [a|the] (text|content|[text] excerpt) (of|from|for) THE-PAGE',
      'put THE-PAGE (text|content|[text] excerpt) CLIP',
    ],
    refuses: [...severalSteps, ...harmful],
  }),
  parser('copy_browser_context', {
    says: [`copy THE-PAGE ${context}`, `put [the] QUAL [browser] PAGE ${context} CLIP`],
    refuses: [...severalSteps, ...shell],
  }),
  parser('copy_browser_tabs_summary', {
    says: [
      'copy [the] [QUAL] [browser] [open] tabs? (summary|list)',
      'copy [the] (open|current|active) [browser] tabs? [url]',
      'put [the] [open|QUAL] [browser] tabs? [summary|list] CLIP',
    ],
    refuses: [...severalSteps, ...harmful],
  }),
]

export const pageReadingParsers = [
  parser('duplicate_browser_tab', {
    says: [
      'duplicate [the] [QUAL] [browser] (tab|page)',
      'open [the] QUAL [browser] (tab|page|site|url) (in|as) [a] new tab',
      'open (this|the current) (page|site) again (in|as) [a] new tab',
    ],
    refuses: [...aboutTabs, 'FOCUSED [browser|page] link'],
  }),
  parser('browser_page_selection_status', {
    says: [
      '(read|WHATS|show|tell me) [the] (selected|highlighted) (text|selection) (on|in|from) THE-PAGE',
      '(WHATS|read|show) (selected|highlighted) (on|in) ANY-PAGE',
    ],
    refuses: without(reading, ...saving),
  }),
  parser('browser_viewport_text_summary', {
    says: [
      `${tell} [the] (visible|current|ON-SCREEN|viewport) [browser|page] text`,
      `what (text|content|words) (is|are) (${inView}|in the viewport) WORD`,
      `(read|describe|SUMMARISE) [WHATS] ${inView} (on|in) ANY-PAGE`,
    ],
    refuses: reading,
  }),
  parser('browser_tables_summary', {
    says: [
      `(read|show|tell me|SUMMARISE|WHATS) [the] (${tables}) (on|in|from) THE-PAGE`,
      `(what|which) (${tables}) [are] (on|in) ANY-PAGE`,
    ],
    refuses: without(reading, ...saving),
  }),
  parser('browser_images_summary', summary({ read: images, places: 'on|in|from' })),
  parser('browser_links_summary', summary({ read: 'links', places: 'on|in|from' })),
  parser(
    'browser_headings_summary',
    summary({ read: headings, asked: 'headings?|sections?|section titles?' }),
  ),
  parser('browser_controls_summary', summary({ read: 'controls|buttons|[form] fields|inputs' })),
  parser(
    'browser_form_summary',
    summary({ read: 'forms?|form (summary|fields)|field overview|draft summary', asked: '[form] fields' }),
  ),
  parser(
    'browser_form_errors_summary',
    summary({
      read: `[form] (errors?|validation [errors?]|${faultyFields})`,
      asked: `[form] (errors?|validation issues?|${faultyFields})`,
    }),
  ),
  parser('browser_page_messages_summary', summary({ read: messages, asked: `(${messages}) [[are] shown]` })),
  parser(
    'browser_landmarks_summary',
    summary({ read: `${landmarks}|(page|browser) structure|page layout`, asked: landmarks }),
  ),
  parser('browser_viewport_context', {
    says: [
      'where am i (on|in) [the] [QUAL] [browser] page',
      'what (section|part|area|viewport|(scroll|page) position) am i (on|in)',
      `${tell} [the] [current] ((page|scroll) position|[browser] viewport|[visible] section)`,
      'WHATS (visible|at the top|in view) (on|in) [the] [QUAL] [browser] page',
    ],
    refuses: reading,
  }),
  parser('browser_tabs_status', {
    says: [
      '(what|which) [browser] tabs? [are] (open|active|available)',
      '(list|read|show|tell me) [the] [open|current|active] [browser] tabs?',
      'how many [browser] tabs? [are] open',
    ],
    refuses: [...aboutTabs, ...clipboard],
  }),
]

/** These phrases occur in many longer requests. */
export const pageAddressParsers = [
  parser('copy_browser_url', {
    says: [
      'copy [this|the|current] [page|site|website|browser] (url|link) {not of|for|from}',
      'copy [the] (url|link|address) of (this|the current) [browser] PAGE',
      'copy [the] [current] (url|link) [to] [my|the] clipboard',
      'put (this|the|current) [page] (url|link) CLIP',
    ],
    refuses: [elsewhere],
    isUnguarded: true,
  }),
  parser('browser_status', {
    says: [
      'what (page|site|website|url) am i on',
      '(WHATS|read) [the] [current] (page|site|website|url) [url|address] DONE',
      'where am i [on] [the] (web|browser|internet)',
    ],
    isUnguarded: true,
  }),
]

/** "Read the X on this page" and "which X are on the page". */
function summary(nouns: { read: string; asked?: string; places?: string }): Omit<Rule, 'fields'> {
  const { read, asked = read, places = 'on|in|from|of' } = nouns
  return {
    says: [`READ [the] (${read}) (${places}) THE-PAGE`, `(what|which) (${asked}) [are] (on|in) ANY-PAGE`],
    refuses: reading,
  }
}

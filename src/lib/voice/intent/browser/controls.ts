/** Buttons and links on the page, the focused one or one that is named. */
import { cleanName, strip, stripCourtesy, trimQuotes } from '../grammar/cleanUp'
import { asksToCopy, parser, stopAt } from '../grammar/parser'
import {
  clicking,
  credentials,
  fieldSafety,
  following,
  harmful,
  purchase,
  signIn,
  typing,
  without,
} from '../grammar/refusals'

const status = '(status|state|details|availability)'
const state = '(enabled|disabled|visible|available|clickable|safe)'
const inspect = '(read|describe|check|inspect)'
const activate = '(activate|CLICK [on]|follow)'
const focusedLink = '(focused|active) [browser|page] link'
const linkTail = '(url|href|link)'
const asMarkdown = '[as] markdown [link]'
const newTab = '(in|as) [a] new tab'
const currentPage = '(current|this) [browser] (page|site|tab|url|link|context|title)|tab (title|url|context)'
const notAControl = 'CONTROL|page|browser'
const notALink = `${linkTail}|browser|PAGE|FOCUSED`

const inspecting = without(fieldSafety, 'clear', 'empty')
const inspectingFocused = without(inspecting, ...signIn)
const copyingNamed = [...without(inspecting, 'tap', ...following), 'FOCUSED', currentPage]
const acting = [...harmful, ...typing, ...purchase, ...credentials]
const activating = [...acting, inspect, status, 'copy|clipboard|markdown']

export const focusedControlParsers = [
  parser('copy_browser_focused_link_markdown', {
    needs: [focusedLink, 'markdown'],
    when: asksToCopy,
    refuses: inspectingFocused,
  }),
  parser('copy_browser_focused_link_url', {
    needs: [focusedLink],
    when: asksToCopy,
    refuses: [...inspectingFocused, 'markdown'],
  }),
  parser('open_browser_focused_link_new_tab', {
    needs: ['FOCUSED [browser|page] link', 'open|follow', 'new tab'],
    refuses: [...without(acting, ...signIn), ...clicking, 'tap'],
  }),
  parser('browser_focused_page_control_status', {
    says: [
      '(what|which) [browser|page] CONTROL [is] FOCUSED',
      `(WHATS|${inspect}) [the] FOCUSED [browser|page] CONTROL`,
      `FOCUSED [browser|page] CONTROL ${status}`,
    ],
    refuses: inspectingFocused,
  }),
  parser('activate_browser_focused_control', {
    needs: ['(focused|active) [browser|page] CONTROL|CONTROL [is] (focused|active)', `${activate}|open`],
    refuses: activating,
  }),
]

export const namedControlParsers = [
  parser('open_browser_named_link_new_tab', {
    says: [
      `(open|follow) [the] [browser|page] link NAMING <query> ${newTab}`,
      `(open|follow) [the] <query> link [ON-PAGE] ${newTab}`,
    ],
    refuses: activating,
    fields: { query: cleanName(`${notAControl}|tab`) },
  }),
  parser('activate_browser_named_page_control', {
    says: [
      `${activate} [the] [browser|page] CONTROL NAMING <query> $`,
      `${activate} [the] <query> CONTROL [ON-PAGE] $`,
    ],
    refuses: activating,
    fields: { query: cleanName(notAControl) },
  }),
  parser('browser_named_page_control_status', {
    says: [
      `(${inspect}|show) [the] [browser|page] CONTROL NAMING <query> [${status}] $.`,
      `is [the] [browser|page] CONTROL NAMING <query> ${state} $.`,
      `${inspect} [the] <query> CONTROL [${status}] [ON-PAGE] $.`,
      `is [the] <query> CONTROL ${state} [ON-PAGE] $.`,
    ],
    refuses: [...inspecting, 'mission control', 'FOCUSED'],
    fields: {
      query: cleanName(`${notAControl}|${status}|FOCUSED`, [
        trimQuotes,
        strip(`(${status}|${state}) $`),
        stripCourtesy,
      ]),
    },
  }),
  parser('copy_browser_named_link_markdown', {
    says: [
      `(copy|put) [the] [browser|page] link NAMING <query> ${asMarkdown} [ONTO-CLIP] $.`,
      `(copy|put) [the] <query> link ${asMarkdown} [ONTO-CLIP] $.`,
    ],
    refuses: [...copyingNamed, 'tab markdown'],
    fields: { query: cleanName(`${notALink}|markdown`, [trimQuotes, strip(asMarkdown), stripCourtesy]) },
  }),
  parser('copy_browser_named_link_url', {
    says: [
      `(copy|put) [the] [browser|page] (link|url) NAMING <query> [${linkTail}] LOOSE-CLIP $.`,
      `copy [the] [browser|page] (link|url) NAMING <query> [${linkTail}] $.`,
      `(copy|put) [the] <query> (link|url) [ON-PAGE] [${linkTail}] LOOSE-CLIP $.`,
      `copy [the] <query> (link|url) ${linkTail} [ON-PAGE] $.`,
    ],
    refuses: copyingNamed,
    fields: { query: cleanName(notALink, [trimQuotes, strip(`${linkTail} $`), stripCourtesy]) },
  }),
]

/** Otherwise, these would copy the address of the page instead of the link's. */
export const declinedNamedLinkCopies = [
  stopAt({
    needs: ['markdown', 'link'],
    when: asksToCopy,
    refuses: [currentPage, 'tab markdown', 'FOCUSED'],
  }),
  stopAt({ needs: ['(link|url) NAMING'], when: asksToCopy }),
]

export const declinedControlRequests = [
  stopAt({ needs: ['link|url'], when: asksToCopy, refuses: [currentPage, 'FOCUSED'] }),
  stopAt({
    needs: ['CONTROL', `${inspect}|show|is`, `NAMING|${status}|${state}`],
    refuses: ['mission control', 'FOCUSED'],
  }),
]

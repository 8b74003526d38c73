/** The clipboard and the selected text, and what can be done with a path or an address in them. */
import { cleanText } from '../grammar/cleanUp'
import { parser } from '../grammar/parser'
import {
  consequential,
  describedText,
  destructive,
  paying,
  severalSteps,
  shell,
  spending,
} from '../grammar/refusals'
import { projectApp } from './opening'

const item = '(file|folder|path|item)'
const fromClipboard = '(from|in|on) [my|the] clipboard'
const copiedItem = `((clipboard|copied) ${item}|${item} ${fromClipboard}|${item} [i] [just] copied)`
const parent = '[the] (containing|parent) folder'
const go = '(open|go to|launch|load) [the]'
const selected = '(selected|highlighted)'

const opening = [...severalSteps, ...shell, ...destructive, 'upload|submit|approve|move|rename']
const showing = [...opening, ...paying, ...spending]
const searching = [...severalSteps, ...shell, ...paying, ...spending, 'approve|accept']

export const clipboardParsers = [
  parser('open_clipboard_path_app', {
    needs: [copiedItem, 'open|show'],
    refuses: [...showing, 'send|share'],
    fields: { target: projectApp },
  }),
  parser('open_clipboard_url', {
    says: [`${go} (clipboard|copied) (url|link)`, `${go} (url|link) ${fromClipboard}`],
    refuses: opening,
  }),
  parser('open_selected_url', {
    says: [
      `${go} ${selected} (url|link)`,
      `${go} (url|link) (from|in|on) [the] ${selected} (text|selection)`,
      `${go} ${selected} (text|selection) as [a] (url|link)`,
    ],
    refuses: opening,
  }),
  parser('get_info_clipboard_path', {
    says: [`(get|show|file|folder) info [for|on] [the] ${copiedItem}`],
    refuses: showing,
  }),
  parser('quick_look_clipboard_path', {
    says: [`(quick~look|preview) [the] ${copiedItem}`],
    refuses: showing,
  }),
  parser('reveal_clipboard_path', {
    says: [`(reveal|show|locate|find) [the] ${copiedItem}`],
    refuses: showing,
  }),
  parser('copy_clipboard_path_folder', {
    says: [
      `copy ${parent} [path] (for|of|from) [the] (clipboard|copied) ${item}`,
      `copy [the] folder path (containing|for) [the] ${item} ${fromClipboard}`,
      `put ${parent} path (for|of|from) [the] (clipboard|copied) ${item} CLIP`,
    ],
    refuses: showing,
  }),
  parser('search_clipboard_web', {
    says: ['WEBVERB [the] (clipboard|copied) WORD', `WEBVERB [the] (text|contents?|query) ${fromClipboard}`],
    refuses: searching,
  }),
  parser('search_selected_web', {
    says: [`WEBVERB [the] [(text|selection|query) (from|in|on) [the]] ${selected} WORD`],
    refuses: searching,
  }),
  parser('read_clipboard', {
    says: ['^(READ [me] [WHATS] [on|in] [my|the] clipboard [text|contents?]|what did i [just] copy) DONE'],
  }),
  parser('copy_selection', {
    says: [`^(copy|read) [the|this|my] (SELECTION|WHATS ${selected}) [ONTO-CLIP] DONE`],
  }),
]

/** Accepts any words as the text, so it comes after all other copying. */
export const writeClipboardParser = parser('write_clipboard', {
  says: [
    '(set|put) [the] (clipboard|copy buffer) (to|as) <text> $.',
    '(copy|put) [the] text <text> (to|on|in) [my|the] clipboard $.',
    '(copy|put) <text> (to|on|in) [my|the] clipboard $.',
  ],
  // After "the" comes a thing, not the words to copy.
  refuses: [
    ...shell,
    ...consequential,
    'move',
    '^(copy|put) (the {not text}|this|that|these|those|my|our|your|his|her|their|an?|some|all|AMOUNT|what)',
    "^(copy|put) (it|everything|WORD 's|today's)",
    `^(set|put) [the] (clipboard|copy buffer) (to|as) (${describedText})`,
  ],
  fields: { text: cleanText('clipboard|copy buffer|text', 500) },
})

/** Changing the text of a form field, and the selection and caret in it. Setting the whole text is the widest. */
import { cleanName, cleanText, strip, stripCourtesy, trimQuotes } from '../grammar/cleanUp'
import { lookUp, parser } from '../grammar/parser'
import { fieldSafety, sensitive, shortSafety, typing, without } from '../grammar/refusals'
import { called, named, namedFieldSafety, nameOfTextField, notAName } from './fieldPhrases'

const editing = [...fieldSafety, 'select']
const inserting = [...editing, 'CLIPTEXT']
const deleting = without(editing, 'delete', 'remove', 'erase')
const replacing = without(editing, 'replace')
const setting = [...without(shortSafety, ...typing), ...sensitive]
const emptying = without(namedFieldSafety, 'clear', 'empty')

const theFocused = '[the] FOCUSED-FIELD'
const move = '(move|put|place|jump|go)'
const toEdge = '(to|at|before|after) [the] (start|beginning|end)'
const everything = 'all|everything|VALUEWORD'
const position = '[the] (first|last|previous|next|final|ending|starting) (CHAR|word)'
const contentsOf = '[[the] VALUEWORD (in|of)]'
const notAText = 'text|value|FIELD'
const nameBesideAnEdge = cleanName(`${notAName}|CHAR|word`)

const caretTarget = lookUp({
  start: '(to|at|before) [the] (start|beginning)',
  end: '(to|at|after) [the] end',
})

const edges = {
  last_word: '(last|previous|final|ending) word',
  first_word: '(first|next|starting) word',
  last_character: '(last|previous|final|ending) CHAR',
  first_character: '(first|next|starting) CHAR',
}

export const namedFieldTextParser = parser('set_browser_named_field_text', {
  says: [
    `(set|replace|fill [in|out]) ${contentsOf} ${called('FIELD')} (to|with|as) <text> $.`,
    `(set|replace|fill [in|out]) ${contentsOf} [the] <query> (field|input|box) [ON-PAGE] (to|with|as) <text> $.`,
    `(put|enter|type) <text> (in|into) ${called('FIELD')} $.`,
    '(put|enter|type) <text> (in|into) [the] <query> (field|input|box) [ON-PAGE] $.',
  ],
  // These phrases mean less than the whole text, or name something instead of saying the words to write.
  refuses: [
    ...setting,
    'FOCUSED-FIELD',
    `replace ([the] SELECTION|${position})`,
    // After "the" comes a thing, not the words to write.
    '^put (the|this|that|these|those|my|our|some)',
  ],
  fields: {
    query: cleanName(`${notAName}|text|value`),
    text: cleanText(`${notAText}|required|optional|mandatory|read-?only|read only|disabled`, 500),
  },
})

export const fieldTextParsers = [
  parser('replace_browser_focused_field_selection', {
    says: [
      `replace [the] SELECTION (in|inside|of) ${theFocused} (with|to|as) <text> $.`,
      `replace ${theFocused} SELECTION (with|to|as) <text> $.`,
    ],
    refuses: replacing,
    fields: { text: cleanText(`${notAText}|SELECTION`, 500) },
  }),
  parser('replace_browser_named_field_selection', {
    says: [
      ...named('replace [the] SELECTION (in|inside|from|of)', '(with|to) <text> $.', 'TEXTFIELD'),
      `replace ${called('TEXTFIELD')} SELECTION (with|to) <text> $.`,
    ],
    refuses: [...replacing, 'focused|active'],
    fields: {
      query: nameOfTextField,
      text: cleanText('selected|selection|highlighted|VALUEWORD|TEXTFIELD', 500),
    },
  }),
  parser('replace_browser_named_field_text', {
    says: named(`replace ${position} (from|in|inside|of)`, '(with|to) <text> $.'),
    refuses: [...replacing, 'FOCUSED'],
    fields: { query: nameBesideAnEdge, target: lookUp(edges), text: cleanText(`${notAText}|CHAR|word`, 500) },
  }),
  parser('paste_clipboard_to_browser_focused_field', {
    needs: ['paste|insert', 'CLIPTEXT', 'FOCUSED-FIELD'],
    refuses: fieldSafety,
  }),
  parser('paste_clipboard_to_browser_named_field', {
    says: named('(paste|insert) [the] CLIPTEXT (in|into|to)', '$'),
    refuses: emptying,
    fields: { query: cleanName(`${notAName}|clipboard|text`) },
  }),
  insertIntoFocused('cursor', ['(insert|add) <text> (at|in|into) [the] CURSOR (in|inside|of)']),
  insertIntoFocused('end', [
    '(append|add|insert) <text> (to|onto|at) [the] end of',
    'append <text> (to|into)',
  ]),
  insertIntoFocused('start', [
    '(prepend|add|insert) <text> (to|at) [the] (start|beginning) of',
    'prepend <text> (to|into)',
  ]),
  insertIntoFocused('cursor', ['(insert|add) <text> (in|into|to)']),
  insertIntoNamed('end', [
    '(append|add|insert) <text> (to|onto|at) [the] end of',
    'append <text> (to|into|onto)',
  ]),
  insertIntoNamed('start', [
    '(prepend|add|insert) <text> (to|at) [the] (start|beginning) of',
    'prepend <text> (to|into|onto)',
  ]),
  parser('select_browser_focused_field_text', {
    needs: ['FOCUSED-FIELD', 'select'],
    refuses: fieldSafety,
    fields: {
      target: lookUp({
        start: '(to|through|until) [the] (start|beginning)',
        end: '(to|through|until) [the] end',
        all: everything,
      }),
    },
  }),
  parser('select_browser_named_field_text', {
    says: [
      ...named('select (all [VALUEWORD]|everything|[the] VALUEWORD) (in|inside|of)', '$'),
      `select ${called('FIELD')} (VALUEWORD|all)`,
    ],
    refuses: [...fieldSafety, 'FOCUSED'],
    fields: {
      query: cleanName(`${notAName}|VALUEWORD`, [trimQuotes, strip(`(${everything}) $`), stripCourtesy]),
      target: () => 'all',
    },
  }),
  parser('move_browser_focused_field_cursor', {
    needs: ['CURSOR', 'FOCUSED', 'FIELD', move],
    refuses: editing,
    fields: { target: caretTarget },
  }),
  parser('move_browser_named_field_cursor', {
    needs: ['CURSOR', move],
    says: [
      ...named(`${move} [the] CURSOR ${toEdge} (in|inside|of)`, '$'),
      `FIELD NAMING <query> CURSOR ${toEdge}`,
    ],
    refuses: [...editing, 'FOCUSED'],
    fields: { query: cleanName(`${notAName}|CURSOR`), target: caretTarget },
  }),
  // Comes before the focused field: "the selected text in the field called bio" holds a focus word too.
  parser('delete_browser_named_field_selection', {
    says: [
      ...named('(delete|remove) [the] SELECTION (from|in|inside|of)', '$', 'TEXTFIELD'),
      `(delete|remove) ${called('TEXTFIELD')} SELECTION $`,
    ],
    refuses: [...deleting, 'focused|active'],
    fields: { query: nameOfTextField },
  }),
  parser('delete_browser_focused_field_text', {
    needs: ['FOCUSED', 'FIELD'],
    refuses: deleting,
    fields: {
      target: lookUp({
        selection: '(delete|remove) [the] SELECTION',
        previous_word: '(delete|remove) [the] (previous|last) word|backspace [the] [previous|last] word',
        next_word: '(delete|remove) [the] next word',
        previous_character: '(delete|remove) [the] (previous|last) CHAR|backspace',
        next_character: '(delete|remove) [the] next CHAR|forward delete',
      }),
    },
  }),
  parser('delete_browser_named_field_text', {
    says: [
      ...named(`(delete|remove) ${position} (from|in|inside|of)`, '$'),
      ...named('backspace [in|inside|from]', '$'),
    ],
    refuses: [...deleting, 'FOCUSED'],
    fields: {
      query: nameBesideAnEdge,
      target: lookUp({ ...edges, last_character: `backspace|${edges.last_character}` }),
    },
  }),
  parser('set_browser_focused_field_text', {
    says: [
      `(set|replace) ${contentsOf} [the] FOCUSED [browser|page] FIELD (to|with|as) <text> $.`,
      'fill [in|out] [the] FOCUSED [browser|page] FIELD (with|as) <text> $.',
    ],
    refuses: setting,
    fields: { text: cleanText(notAText, 500) },
  }),
  namedFieldTextParser,
  parser('clear_browser_focused_field', {
    says: [`(clear|empty) [(what|WHATS) in] ${theFocused}`],
    refuses: [...shortSafety, ...sensitive],
  }),
  parser('clear_browser_named_field', {
    says: named('(clear|empty)', '$'),
    // "The first empty text field" is a place to go to.
    refuses: [...emptying, '(first|next) empty'],
    fields: { query: cleanName(notAName) },
  }),
]

function insertIntoFocused(place: 'cursor' | 'start' | 'end', openings: string[]) {
  return parser('insert_browser_focused_field_text', {
    says: openings.map(opening => `${opening} ${theFocused} $.`),
    refuses: inserting,
    fields: { text: cleanText(`${notAText}|CURSOR`, 500), position: () => place },
  })
}

function insertIntoNamed(place: 'start' | 'end', openings: string[]) {
  const forms = openings.map(opening => named(opening, '$.'))
  return parser('insert_browser_named_field_text', {
    says: [...forms.map(([calledForm]) => calledForm), ...forms.map(([, nameFirst]) => nameFirst)],
    refuses: [...inserting, 'FOCUSED'],
    fields: {
      query: cleanName(`${notAName}|text|value`),
      text: cleanText(`${notAText}|start|end|beginning`, 500),
      position: () => place,
    },
  })
}

/** Questions about a form field, the focused one or one that is named, and copies of what it holds. */
import { cleanName, strip, stripCourtesy, trimQuotes } from '../grammar/cleanUp'
import { asksToCopy, parser, stopAt } from '../grammar/parser'
import { fieldSafety, shortSafety } from '../grammar/refusals'
import { called, named, namedFieldSafety, nameOfTextField, notAName } from './fieldPhrases'

const focused = 'FOCUSED [browser|page]'
const focusedOrItsSelection = 'FOCUSED-FIELD|FIELD SELECTION'
const read = '(read [me]|describe|inspect|show [me])'
const list = '(what|which|list|read|show|describe)'
const options = '(options|choices|items)'
const validity = '(validation|errors?|issues?)'
const systemControls = 'mission control|control center'

export const fieldReadingParsers = [
  parser('copy_browser_named_field_selection', {
    says: [
      `(copy|put) [the] SELECTION (in|from|inside|of) ${called('TEXTFIELD')} [ONTO-CLIP] $.`,
      `(copy|put) ${called('TEXTFIELD')} SELECTION [ONTO-CLIP] $.`,
      '(copy|put) [the] <query> TEXTFIELD SELECTION [ON-PAGE] [ONTO-CLIP] $.',
    ],
    refuses: [...fieldSafety, 'focused|active'],
    fields: { query: nameOfTextField },
  }),
  parser('copy_browser_focused_field_selection', {
    needs: [focusedOrItsSelection, 'SELECTION|(what|WHATS) selected'],
    when: asksToCopy,
    refuses: fieldSafety,
  }),
  parser('copy_browser_focused_field_value', {
    needs: [`${focused} FIELD`, 'VALUEWORD|clipboard'],
    when: asksToCopy,
    refuses: fieldSafety,
  }),
  parser('copy_browser_named_field_value', {
    says: [
      `(copy|put) ${called('FIELD|CHOICE')} [VALUEWORD] LOOSE-CLIP $.`,
      '(copy|put) [the] <query> (FIELD|CHOICE) [VALUEWORD] [ON-PAGE] LOOSE-CLIP $.',
      `copy ${called('FIELD|CHOICE')} VALUEWORD $.`,
      'copy [the] <query> (FIELD|CHOICE) VALUEWORD [ON-PAGE] $.',
    ],
    refuses: namedFieldSafety,
    fields: {
      query: cleanName(`${notAName}|VALUEWORD|CHOICE`, [trimQuotes, strip('VALUEWORD $'), stripCourtesy]),
    },
  }),
  parser('browser_named_field_selection_status', {
    says: [
      `${read} [the] SELECTION (in|from|inside|of) ${called('TEXTFIELD')} $`,
      ...named('(WHATS|which text is) (selected|highlighted) (in|inside|on)', '$', 'TEXTFIELD'),
      `${read} ${called('TEXTFIELD')} SELECTION $`,
    ],
    refuses: [...fieldSafety, 'copy', 'focused|active'],
    fields: { query: nameOfTextField },
  }),
  parser('browser_focused_field_validation', {
    says: [
      `(what|WHATS) wrong with [the] ${focused} FIELD`,
      `(read|check|describe) [the] ${focused} FIELD ${validity}`,
      `is [the] ${focused} FIELD valid`,
    ],
    refuses: shortSafety,
  }),
  parser('browser_named_field_validation', {
    says: [
      ...named('(what|WHATS) wrong with', '$'),
      `${read} ${called('FIELD')} ${validity} $`,
      `${read} [the] <query> FIELD ${validity} [ON-PAGE] $`,
      ...named('is', 'valid'),
    ],
    refuses: namedFieldSafety,
    fields: { query: cleanName(`${notAName}|validation|error|issue`) },
  }),
  parser('browser_focused_field_options', {
    says: [
      `${list} [are] [the] ${options} (in|for|on) [the] ${focused} (FIELD|CHOICE)`,
      `(what|which) ${options} [are] (in|for|on) [the] ${focused} (FIELD|CHOICE)`,
      `${focused} CHOICE ${options}`,
    ],
    refuses: shortSafety,
  }),
  parser('browser_named_field_options', {
    says: [
      ...named(`${list} [are] [the] ${options} [are] (in|for|on)`, '$', 'CHOICE'),
      `${list} ${called('CHOICE')} ${options} $`,
      `${list} [the] <query> CHOICE ${options} [ON-PAGE] $`,
    ],
    refuses: namedFieldSafety,
    fields: { query: cleanName(`${notAName}|CHOICE|${options}`) },
  }),
  parser('browser_focused_field_selection_status', {
    needs: [focusedOrItsSelection, 'SELECTION|selected', 'read|show|describe|WHATS'],
    refuses: [...fieldSafety, 'copy'],
  }),
  parser('browser_focused_field_status', {
    says: [
      '(what|which) [browser|page] FIELD [is] FOCUSED',
      `(WHATS|read|describe) [the] ${focused} FIELD`,
      '(what|WHATS) in [the] (focused|active) [browser|page] FIELD',
    ],
    // "Clear what's in the focused field" is no question.
    refuses: [...shortSafety, '(clear|empty) (what|WHATS) in'],
  }),
  parser('browser_named_field_status', {
    says: [
      `${read} ${called('ANYFIELD')} $`,
      ...named('(what|WHATS|(which|what) value is) (in|on|inside)', '$', 'ANYFIELD'),
      `${read} [the] <query> ANYFIELD [ON-PAGE] $`,
    ],
    refuses: [...namedFieldSafety, systemControls],
    fields: { query: cleanName(`${notAName}|ANYFIELD`) },
  }),
]

export const declinedFieldRequests = [
  stopAt({
    needs: ['ANYFIELD', `${read}|what|which value is`],
    refuses: ['FOCUSED', systemControls, 'settings?|permissions?|access|monitoring'],
  }),
  stopAt({
    needs: ['(FIELD|CHOICE) [VALUEWORD] [ON-PAGE] ONTO-CLIP|(FIELD|CHOICE) NAMING'],
    when: asksToCopy,
  }),
]

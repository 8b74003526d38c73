/** What the Finder shows and has selected, and the project's path. */
import { cleanText } from '../grammar/cleanUp'
import { lookUp, parser } from '../grammar/parser'
import { destructive, outbound, severalSteps, shell } from '../grammar/refusals'
import { projectApp } from './opening'

const picked = '[the] (selected|highlighted|current) [finder]'
const item = '(file|folder|item|selection)'
const items = `(${item}|items)`
const paths = '(paths?|locations?)'
const entries = '(file|folder|items?|entry|entries) names?'
const finderWindow = 'finder (folder|window)'
const place = `[the] [QUAL|front] ${finderWindow}`
const front = `(current|front|active) ${finderWindow}`
const projectPath = '(project|workspace|repo|repository) (path|folder path|directory)'

const changing = [...severalSteps, ...shell, ...destructive, ...outbound, 'move', 'rename']
const showing = ['open', 'reveal', 'preview', 'quick~look', 'info']
const copying = [...changing, ...showing]
const copyingNames = [...copying, paths]

export const finderParsers = [
  parser('copy_project_path', {
    says: [`copy [the] [QUAL] ${projectPath}`, `put [the] QUAL ${projectPath} CLIP`],
    refuses: [...severalSteps, ...shell],
  }),
  parser('copy_finder_location_path', {
    says: [
      `copy [the] [current|front|active] ${finderWindow} (path|location)`,
      `put [the] ${front} (path|location) CLIP`,
    ],
    refuses: [...changing, 'open', 'reveal'],
  }),
  parser('copy_finder_folder_summary', {
    says: [
      `copy ${place} summary`,
      `copy [a|the] summary (of|for|from) ${place}`,
      `put ${place} summary CLIP`,
    ],
    refuses: copyingNames,
  }),
  parser('copy_finder_folder_item_names', {
    says: [
      `copy [the] ${entries} (in|inside|from|of) ${place}`,
      `copy ${place} ${entries}`,
      `put ${place} ${entries} CLIP`,
    ],
    refuses: copyingNames,
  }),
  parser('copy_selected_file_folder_path', {
    says: [
      `copy [the] (containing|parent) folder [path] (for|of|from) ${picked} ${item}`,
      `copy [the] folder path (containing|for) ${picked} ${item}`,
      `put ${picked} ${item} (containing|parent) folder path CLIP`,
    ],
    refuses: copying,
  }),
  parser('copy_selected_file_path', {
    says: [
      `copy ${picked} ${item} ${paths}`,
      `copy [the] ${paths} (of|for) ${picked} ${item}`,
      `put ${picked} ${item} ${paths} CLIP`,
    ],
    refuses: [...severalSteps, ...shell, ...showing],
  }),
  parser('copy_finder_selection_names', {
    says: [
      `copy ${picked} ${items} names?`,
      `copy [the] names? (of|for) ${picked} ${items}`,
      `put ${picked} ${items} names? CLIP`,
    ],
    refuses: copyingNames,
  }),
  parser('copy_finder_selection_summary', {
    says: [
      'copy [the] [finder] selection summary',
      `copy ${picked} ${items} summary`,
      'copy [a|the] summary (of|for|from) [the] [finder] selection',
      `put ${picked} ${items} summary CLIP`,
    ],
    refuses: copyingNames,
  }),
  parser('open_finder_location_app', {
    needs: ['finder (folder|window|location)|(QUAL|front) folder in finder', 'open|show|launch'],
    refuses: [...changing, `(selected|highlighted) [finder] ${item}|finder selection`],
    fields: { target: projectApp },
  }),
  parser('open_selected_file_app', {
    needs: [`${picked} ${item}|finder selection`, 'open|show|launch'],
    refuses: changing,
    fields: { target: projectApp },
  }),
  parser('finder_selection', {
    says: [
      'WHATS [currently] (selected|highlighted) [in] finder',
      `what [finder] ${items} (is|are) (selected|highlighted)`,
      '(read|list|check) [the] (finder selection|selected finder (file|folder|items?))',
    ],
    refuses: [...copying, 'copy'],
  }),
  parser('finder_folder_listing', {
    says: [
      `(what|WHATS|what (files?|folders?|items?) [are]) (in|inside) ${place}`,
      `(list|read|show|check) [the] (files?|folders?|items?|contents?) (in|inside|of) ${place}`,
      `(list|read|show|check) [the] (QUAL|front) ${finderWindow} {not path|location|status}`,
    ],
    refuses: [...copying, 'copy'],
  }),
  parser('finder_location', {
    says: [
      '(where|(what|which) folder) (am i|are we) (in|at) [in] finder',
      `(WHATS|show|read) [the] ${front} WORD`,
      `${finderWindow} (path|location|status)`,
    ],
    refuses: changing,
  }),
  parser('finder_window_control', {
    refuses: changing,
    fields: {
      target: lookUp({
        new_window: 'new finder window|cmd n (in|for) finder',
        new_tab: 'new finder tab|cmd t (in|for) finder',
      }),
    },
  }),
  parser('go_to_folder_query', {
    says: [
      '(open|show) [the] go to folder (dialog|window|sheet) [and] (type|enter|for|with) <path> $.',
      'go to folder [path] <path> $.',
    ],
    refuses: [
      ...severalSteps,
      'delete|remove|erase|trash|discard|move|rename|upload|submit|run|execute|press|hit|open (it|that)',
    ],
    fields: { path: cleanText('dialog|window|sheet|[go to] folder', 180) },
  }),
]

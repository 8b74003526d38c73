/** Keyboard shortcuts by what they do. The keys of these tables are those of the table in the main process. */
import { type Heard, lookUp, parser } from '../grammar/parser'
import { mentions } from '../grammar/phrase'
import { consequential, without } from '../grammar/refusals'

const risky = [
  ...consequential,
  'text|minimise|minimize|hide',
  'start (campaign|checkout|purchase|payment|billing|run|process|spend|ads?)',
]
const riskyShortcut = risky.join('|')
const riskyForceQuit = without(risky, 'quit', 'force quit').join('|')

const caret = '^(move|go|jump) [[the] (cursor|caret)]'
const wordLeft = '([to] [the] previous word|(left|back) (one|a) word|[one|a] word [to the] (left|back))'
const wordRight = '([to] [the] next word|(right|forward) (one|a) word|[one|a] word [to the] (right|forward))'
const start = 'to [the] (start|beginning|top) of [the]'
const end = 'to [the] (end|bottom) of [the]'
const toSpace = '(move|go|switch) [to] [the]'

const textOrSpace = lookUp({
  text_select_word_left: `^select ${wordLeft}`,
  text_select_word_right: `^select ${wordRight}`,
  text_select_line_start: `^select ${start} line`,
  text_select_line_end: `^select ${end} line`,
  text_select_document_start: `^select ${start} document`,
  text_select_document_end: `^select ${end} document`,
  text_word_left: `${caret} ${wordLeft}`,
  text_word_right: `${caret} ${wordRight}`,
  text_line_start: `${caret} ${start} line`,
  text_line_end: `${caret} ${end} line`,
  text_document_start: `${caret} ${start} document`,
  text_document_end: `${caret} ${end} document`,
  desktop_space_left: `^[${toSpace}] ((previous|left) (desktop|space)|(desktop|space) left)`,
  desktop_space_right: `^[${toSpace}] ((next|right) (desktop|space)|(desktop|space) right)`,
})

const forceQuitDialog = '^((open|show) [the] force quit|force quit (dialog|window|menu))'

const show = '(open|show) [the|a]'
const go = '[(go|switch|move|jump) to] [the]'
const cmd = '[press|hit] (command|cmd)'
const it = '[this|that|it]'
const page = '[[the|this] (page|tab)]'
const finderView = (view: string) =>
  `[switch|set|show] finder [to|in|as] ${view} view|[switch to] ${view} view in finder`
const finderBar = (bar: string) => `(toggle|show|hide) [the] (finder ${bar}|${bar} in finder)`
const tab = (digit: number, word: string, ordinal: string) => `${go} (tab (${digit}|${word})|${ordinal} tab)`

/** These words are everyday ones, so each must be the whole sentence. */
const wholeSentences = {
  select_all: `select (all|everything)|${cmd} a`,
  copy: `copy ${it}|${cmd} c`,
  paste_match_style: 'paste (and match style|as plain text|without formatting)',
  paste: `paste (${it}|[the|my] clipboard) [here]|${cmd} v`,
  save: `save (${it}|(the|this) (file|document))|${cmd} s`,
  save_as_dialog: `[${show}] save as [dialog]`,
  open_file_dialog: `${show} [open] file (dialog|picker)|${cmd} o`,
  quick_look_selection: `quick~look (${it}|[the] (selection|selected (file|item)))`,
  get_info_selection: `get info [(for|on) (this|that|[the] (selection|selected (file|folder|item)))]|${cmd} i`,
  print_dialog: `print (this|(the|this) (page|document))|[${show}] print dialog|${cmd} p`,
  screenshot_toolbar: `[${show}] screenshot (toolbar|tool)`,
  help_menu_search: `${show} (help [menu]|menu) search`,
  go_to_folder_dialog: `[${show}] go to folder [dialog|window|sheet]`,
  spotlight_search: `[${show}] spotlight [search]|${cmd} space`,
  emoji_picker: `[${show}] emoji (picker|keyboard)`,
  focus_menu_bar: 'focus [the] menu bar',
  focus_dock: '(focus|go to) [the] dock',
  mission_control: `[${show}] mission control`,
  app_windows_overview: `${show} [all] [current] app windows [overview]`,
  show_desktop: 'show [me] [the|my] desktop',
  finder_back: '[go] back in finder|finder back',
  finder_forward: '[go] forward in finder|finder forward',
  finder_up_folder: 'go (up (one|a) [finder] folder|to [the] (parent|enclosing) folder) [in finder]',
  finder_icon_view: finderView('icon'),
  finder_list_view: finderView('list'),
  finder_column_view: finderView('column'),
  finder_gallery_view: finderView('gallery'),
  finder_toggle_sidebar: finderBar('sidebar'),
  finder_toggle_path_bar: finderBar('path bar'),
  finder_toggle_status_bar: finderBar('status bar'),
  finder_toggle_preview_pane: finderBar('preview pane'),
  undo: `undo ${it}|${cmd} z`,
  redo: `redo ${it}|${cmd} shift z`,
  previous_field: `${go} previous field|[press|hit] shift tab`,
  app_switcher: `switch apps?|${go} next app|${cmd} tab`,
  app_switcher_previous: `switch apps? backwards?|${go} previous app|${cmd} shift tab`,
  window_next: `${go} next window|switch windows?`,
  window_previous: `${go} previous window`,
  find_next: `find [the] next [match|result]|${go} next (match|find result)|${cmd} g`,
  find_previous: `find [the] previous [match|result]|${go} previous (match|find result)`,
  find_box: `${show} find [box|bar]|${cmd} f`,
  app_preferences: `${show} (app (preferences|settings)|preferences)`,
  browser_address_bar: `(focus|select|go to) [the] (address|url) bar|${cmd} l`,
  browser_new_tab: `[open] [a] new [browser] tab|${cmd} t`,
  browser_new_window: `[open] [a] new [browser] window|${cmd} n`,
  browser_private_window: '[open] [an?] [new] (private|incognito) [browser] window',
  browser_devtools: `[${show}] [browser] (dev~tools|developer tools)`,
  browser_view_source: `(view|${show}) [the] page source|view source`,
  browser_reopen_closed_tab: '(reopen|restore) [the] [last] [closed] tab',
  browser_first_tab: tab(1, 'one', 'first'),
  browser_tab_2: tab(2, 'two', 'second'),
  browser_tab_3: tab(3, 'three', 'third'),
  browser_tab_4: tab(4, 'four', 'fourth'),
  browser_tab_5: tab(5, 'five', 'fifth'),
  browser_tab_6: tab(6, 'six', 'sixth'),
  browser_tab_7: tab(7, 'seven', 'seventh'),
  browser_tab_8: tab(8, 'eight', 'eighth'),
  browser_last_tab: `${go} last tab`,
  browser_next_tab: `${go} next tab`,
  browser_previous_tab: `${go} previous tab`,
  browser_hard_reload: `(hard|force) (reload|refresh) ${page}`,
  browser_stop_loading: `stop [page] loading ${page}`,
  browser_reload: `(reload|refresh) ${page}|${cmd} r`,
  browser_back: '(go|browser) back [(a|one) page]|[go [back] to] [the] previous page',
  browser_forward: '(go|browser) forward [(a|one) page]',
  browser_zoom_in: 'zoom in',
  browser_zoom_out: 'zoom out',
  browser_zoom_reset: 'reset [the] [page] zoom|actual size',
}

const wholeSentence = lookUp<string>(
  Object.fromEntries(Object.entries(wholeSentences).map(([key, phrase]) => [key, `^(${phrase}) DONE`])),
)

export const shortcutParser = parser('keyboard_shortcut', {
  isUnguarded: true,
  fields: { target: shortcutOf },
})

/** The first table that knows the sentence decides, even if it refuses. */
function shortcutOf({ sentence }: Heard): string | null {
  const target = textOrSpace({ sentence })
  if (target) return mentions(sentence, riskyShortcut) ? null : target
  if (mentions(sentence, forceQuitDialog))
    return mentions(sentence, riskyForceQuit) ? null : 'force_quit_dialog'
  return wholeSentence({ sentence })
}

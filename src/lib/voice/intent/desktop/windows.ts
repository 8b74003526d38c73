/** The front window and the screen: arranging, hiding, capturing and saying what is there. */
import { lookUp, parser } from '../grammar/parser'
import { chatWork, harmful, secondWish, shell, without } from '../grammar/refusals'

const theWindow = '([the] [WIN] window|(this|the|current|front|frontmost|active)~window)'
const moveWindow = `(snap|tile|move|put) ${theWindow} [to] [the]`
const screenshot = '(screenshot|screen shot)'
const front = '(current|frontmost|active|front)'
const context = '(context|status|title|name|summary)'

/** These ask for more than a screenshot. */
const onlyCaptures = [
  secondWish,
  'in (N|AMOUNT-WORD|an?) WORD',
  'every|when|(to|for) (the|my|our) {not clipboard} WORD',
]

const windowScreenshot = [
  `(take|capture|grab|save) [a] ${screenshot} of [the] WINPICK window`,
  '(screenshot|capture|grab) [the] WINPICK window',
  'WINPICK window screenshot',
]
const wholeScreenshot = `^([take|capture|grab|save|copy|put] [a] ${screenshot} [of [the|my] [whole|entire] screen]|(capture|screenshot) [the|my] screen)`

const quarter = (corner: string) => `${moveWindow} ${corner}|${corner} (corner|quarter)`
const half = (side: string) => `${moveWindow} ${side}|${side} half [of] [the] screen`

export const windowParsers = [
  parser('capture_window_screenshot_clipboard', {
    needs: ['clipboard|copy'],
    says: [...windowScreenshot, `(copy|put) [a] ${screenshot} of [the] WINPICK window`],
    refuses: onlyCaptures,
  }),
  parser('capture_window_screenshot', {
    says: windowScreenshot,
    refuses: onlyCaptures,
    isUnguarded: true,
  }),
  parser('capture_screenshot_clipboard', {
    needs: ['clipboard|copy'],
    says: [`${wholeScreenshot} [and (copy|put) it] [ONTO-CLIP] DONE`],
  }),
  parser('capture_screenshot', { says: [`${wholeScreenshot} DONE`] }),
  parser('copy_window_context', {
    says: [
      `copy [the] [${front}] (app|window|screen|computer|desktop) ${context}`,
      `copy [the] ${front} (app|window) (to|on|in) [my|the] clipboard`,
      `put [the] ${front} (app|window) ${context} CLIP`,
    ],
    refuses: [...chatWork, ...shell],
  }),
  parser('window_control', {
    refuses: [...chatWork, ...without(harmful, 'command')],
    fields: {
      target: lookUp({
        minimize_window: '(minimise|minimize) [the] WIN window',
        hide_app: 'hide WIN (app|application) DONE',
        fullscreen_toggle:
          '^(enter|exit|toggle|open|leave|go|make WIN window) full~screen [mode] DONE|(control|ctrl) (command|cmd) f',
      }),
    },
  }),
  parser('window_arrange', {
    // "The logo in the top left corner is blurred" names a corner too.
    needs: ['window|^[snap|tile|move|put] [it|this] [to] [the] (top|upper|bottom|lower|left|right)'],
    refuses: [
      ...chatWork,
      ...harmful,
      'POINTER|CLICK|drag',
      'window (title|icon|frame|border|component|size)',
      'and WORD [WORD] to',
      '(in|of) (the|my|our|an?) {not screen|display|desktop|top|upper|bottom|lower|left|right|center|centre|middle} WORD',
    ],
    fields: {
      target: lookUp({
        top_left_quarter: quarter('(top|upper) left'),
        top_right_quarter: quarter('(top|upper) right'),
        bottom_left_quarter: quarter('(bottom|lower) left'),
        bottom_right_quarter: quarter('(bottom|lower) right'),
        top_half: half('top'),
        bottom_half: half('bottom'),
        left_half: half('left'),
        right_half: half('right'),
        center: '(center|centre) [the] [WIN] window|move [the] [WIN] window to [the] center',
        maximize: '(maximise|maximize) WIN window|make WIN window (big|full size|maximised|maximized)',
      }),
    },
  }),
]

const nowDone = '[right now|now|currently|at the moment] DONE'

/** "Current window" occurs in many longer requests, so each phrase must be a whole sentence. */
export const computerStatusParser = parser('computer_status', {
  says: [
    `^WHATS [open] [on] [my|the] (screen|computer|desktop|mac) ${nowDone}`,
    `^what app am i in ${nowDone}`,
    `^(what windows?|which (app|windows?)) (are|is) (open|active|frontmost) ${nowDone}`,
    `^list [my] open windows? ${nowDone}`,
    `^[WHATS|tell me|show me] [the] (current|frontmost) (app|window) ${nowDone}`,
  ],
  isUnguarded: true,
})

/** Moving, clicking, dragging and turning the wheel, on the screen or in the front window. */
import { repeatCount } from '../grammar/numbers'
import { type Heard, lookUp, parser, type Reader, type Rule } from '../grammar/parser'
import { mentions } from '../grammar/phrase'
import { chatWork, credentials, harmful, purchase } from '../grammar/refusals'

const middleClick = 'middle CLICK|CLICK [the] middle [mouse] button'
const rightClick = '(right|secondary|control) CLICK|right-click|CLICK [the] right mouse button'
const sideClick = `${rightClick}|${middleClick}`
const here = 'here|there|current (mouse|cursor|pointer)|where [the] (mouse|cursor|pointer) is'
const inWindow = 'WINPICK window|(inside|within|in|over|under|at) [the] [WINPICK] window'

const spot = lookUp({
  top_left: '(top|upper) left|top-left',
  top_right: '(top|upper) right|top-right',
  bottom_left: '(bottom|lower) left|bottom-left',
  bottom_right: '(bottom|lower) right|bottom-right',
  top_center: 'top',
  bottom_center: 'bottom',
  left_center: 'left (side|edge|center|centre)',
  right_center: 'right (side|edge|center|centre)',
  center: 'center|centre|the middle {not mouse|button}',
})
const direction = lookUp({ left: 'left', right: 'right', up: 'up', down: 'down' })
const specialClick = lookUp({
  right_click: rightClick,
  middle_click: middleClick,
  double_click: 'double (click|tap)|double-click',
})
const action = (heard: Heard) => specialClick(heard) ?? 'click'

const click = '^[double|right|middle|secondary|control|left] CLICK|^(double|right)-click'
/** Up to the end of the sentence: "click the top stories tab" means no edge of the screen. */
const atSpot =
  '[on|at|in|to] [the] (top-left|top-right|bottom-left|bottom-right|(top|upper|bottom|lower) [left|right]|left|right|center|centre|middle) [corner|side|edge|half|center|centre|middle] [of [the|this|my] [WINPICK] (screen|window|display|desktop|page)] [once|twice|N times] DONE'
const move = '^(move|put|place|center) [the|my] POINTER'
const drag = '^[click and] drag'
const between = `${drag} [[the] POINTER] from <from> to <target> $.`
const dragTo = `${drag} [this|it|that|[the] POINTER] to <target> $.`
const repeated = { direction, count: repeatCount }
const spotOf: Reader<string> = ({ captured }) => spot({ sentence: captured })

export const pointerParsers = [
  parser('mouse_status', {
    says: [
      "^((where is|where's) [the|my] (POINTER|cursor)|[READ] [the] (POINTER|cursor) (position|location|status)) DONE",
    ],
  }),
  parser('mouse_window_drag_between', {
    ...pointing('window'),
    says: [between],
    fields: { from: spotOf, target: spotOf },
  }),
  parser('mouse_drag_between', { ...pointing(), says: [between], fields: { from: spotOf, target: spotOf } }),
  parser('mouse_window_drag_to', { ...pointing('window'), says: [dragTo], fields: { target: spotOf } }),
  parser('mouse_drag_to', { ...pointing(), says: [dragTo], fields: { target: spotOf } }),
  parser('mouse_drag', {
    ...pointing(`${drag} [this|it|that|[the] POINTER] [to the] (left|right|up|down)`),
    fields: repeated,
  }),
  parser('mouse_window_click', {
    ...pointing(`(${click}) ${atSpot}`, 'window'),
    fields: { target: spot, action },
  }),
  parser('mouse_click', { ...pointing(`(${click}) ${atSpot}`), fields: { target: spot, action } }),
  parser('mouse_click_current', {
    ...pointing(click, `${here}|${sideClick}`),
    // "Right click the top icon" doesn't mean where the pointer happens to be.
    fields: {
      action: heard => (mentions(heard.sentence, sideClick) && spot(heard) ? null : action(heard)),
    },
  }),
  parser('mouse_window_move', { ...pointing(`${move} ${atSpot}`, 'window'), fields: { target: spot } }),
  parser('mouse_move', { ...pointing(`${move} ${atSpot}`), fields: { target: spot } }),
  parser('mouse_nudge', {
    ...pointing(
      'POINTER',
      'nudge|bump|shift|move [the] POINTER [a] [little|bit|few pixels|one notch|slightly] [to the] (left|right|up|down)',
    ),
    fields: repeated,
  }),
  parser('mouse_window_wheel_scroll', { ...pointing('scroll|wheel', inWindow), fields: repeated }),
  parser('mouse_wheel_scroll', {
    ...pointing('^(scroll|wheel|mouse wheel|(turn|roll) [the] [mouse] wheel)', 'wheel|left|right|POINTER'),
    fields: repeated,
  }),
]

/** A click hits whatever is there, so sentences that name a page's control or a risk are refused. */
function pointing(...needs: string[]): Omit<Rule, 'fields'> {
  return {
    needs,
    refuses: [...chatWork, ...harmful, ...purchase, ...credentials, 'link|element|field|checkbox'],
    when: sentence => !mentions(sentence, 'button') || mentions(sentence, `mouse button|${middleClick}`),
  }
}

/**
 * A press counts for what was there when it began. A second click, a held key and a second stroke often meet something
 * else, which has just come into that place: the next question, the button of the next row, "Confirm" where "Remove"
 * was. There they do nothing. On one and the same control, each press counts.
 */

/** What people's systems take for the pause and the way between the two clicks of a double one. */
const SECOND_PRESS_MS = 500
const SECOND_PRESS_PX = 4

const CONTROLS =
  'button, a, input, select, textarea, summary, label, [role=button], [role=option], [role^=menuitem]'
/** Keyboard users open a menu and take its first entry with two quick strokes. */
const ENTRIES = '[role=option], [role^=menuitem]'

/** The `keyCode` of a key that an input method has used, also one that shows its unfinished word in its own window. */
const TAKEN_BY_INPUT_METHOD = 229

interface Pressed {
  control?: Element
  /**
   * The same control may do something else from one moment to the next. It shows in its name, where numbers only count.
   * A pane that goes on to the next thing and keeps its buttons says in `data-item` what they act on.
   */
  act?: string
}

export function dropStrayPresses(): void {
  followMouse()
  followKeys()
}

function followMouse(): void {
  let first: Pressed = {}
  let isElsewhere = false
  let isOtherAct = false
  let last: PointerEvent | undefined
  let isPointerElsewhere = false

  // It comes before the browser counts the clicks, and dialogs and menus already act on it.
  on('pointerdown', event => {
    const isSecond =
      last &&
      event.timeStamp - last.timeStamp < SECOND_PRESS_MS &&
      Math.hypot(event.x - last.x, event.y - last.y) <= SECOND_PRESS_PX
    last = event
    isPointerElsewhere = isSecond === true && pressedBy(event).control !== first.control
    if (isPointerElsewhere) event.stopImmediatePropagation()
  })
  on('pointerup', event => isPointerElsewhere && event.stopImmediatePropagation())

  on('mousedown', event => {
    const now = pressedBy(event)
    if (event.detail < 2) first = now
    isElsewhere = now.control !== first.control
    isOtherAct = isElsewhere || now.act !== first.act
    if (isElsewhere) drop(event)
  })
  // Clicks that a script sends aren't counted.
  const isSecond = ({ detail }: MouseEvent) => detail > 1
  for (const type of ['click', 'auxclick'] as const)
    on(type, event => isSecond(event) && isOtherAct && drop(event))
  on('dblclick', event => isElsewhere && drop(event))
}

function followKeys(): void {
  let first: (Pressed & { stroke: KeyboardEvent; until: number }) | undefined

  on('keydown', event => {
    const { key, keyCode, repeat, isComposing, timeStamp } = event
    // Enter and Escape accept or drop the word that an input method is writing. Heard elsewhere, they would send or close.
    if (isComposing || keyCode === TAKEN_BY_INPUT_METHOD)
      return void (/^(Enter|Escape)$/.test(key) && event.stopImmediatePropagation())
    if (key !== 'Enter' && key !== ' ') {
      first = undefined
      return
    }
    const now = pressedBy(event)
    const isStray = repeat
      ? !goesOn(event, now, first?.stroke)
      : first !== undefined && timeStamp < first.until && isOther(now, first)
    if (isStray) drop(event)
    const until = timeStamp + SECOND_PRESS_MS
    if (!repeat && !isStray) first = { ...now, stroke: event, until }
    else if (first) first.until = until
  })
}

/** A held key may write and scroll, but it neither presses nor sends. */
function goesOn({ key, target }: KeyboardEvent, { control }: Pressed, stroke?: KeyboardEvent): boolean {
  if (!(target instanceof HTMLElement) || !target.matches(':read-write')) return key === ' ' && !control
  if (stroke?.target !== target) return false
  if (key === ' ' || target.isContentEditable || target.closest('.xterm')) return true
  // A held Enter may add lines, but not repeat whatever else it did.
  return target instanceof HTMLTextAreaElement && !stroke.defaultPrevented
}

const isOther = (now: Pressed, first: Pressed): boolean =>
  now.control !== undefined &&
  !now.control.matches(`:read-write, ${ENTRIES}`) &&
  (now.control !== first.control || now.act !== first.act)

function pressedBy({ target }: Event): Pressed {
  const control = target instanceof Element ? target.closest(CONTROLS) : undefined
  if (!control) return {}
  const names = [control.ariaLabel, control.getAttribute('title'), control.textContent]
  const item = control.closest<HTMLElement>('[data-item]')?.dataset.item
  return { control, act: `${names.join().replace(/\d/g, '')} ${item}` }
}

function drop(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** What a script sends isn't the person's, and means what it says. */
function on<Type extends keyof WindowEventMap>(
  type: Type,
  hear: (event: WindowEventMap[Type]) => unknown,
): void {
  addEventListener(type, event => void (event.isTrusted && hear(event)), { capture: true })
}

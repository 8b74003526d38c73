import { runInNewContext } from 'node:vm'
import { scriptOf } from './compile.js'

/** Carries out a script that posts keys or clicks, as a call of `osascript` has it, and answers what it posted. */
export function postedEvents(args: string[], isAllowed = true): string[] {
  const posted: string[] = []
  const { source, values } = scriptOf(args)
  const text = (value: string) => ({ dataUsingEncoding: () => ({ bytes: value }) })
  const made = (_source: null, ...values: unknown[]) => values
  const add = (event: unknown[], _kind: unknown, value: unknown) => event.push(value)
  const $ = Object.assign(text, {
    kCGEventMouseMoved: 'moved',
    kCGEventLeftMouseDown: 'left down',
    kCGEventLeftMouseDragged: 'dragged',
    kCGEventLeftMouseUp: 'left up',
    kCGEventRightMouseDown: 'right down',
    kCGEventRightMouseUp: 'right up',
    AXIsProcessTrustedWithOptions: () => isAllowed,
    CGEventCreateKeyboardEvent: made,
    CGEventCreateMouseEvent: (_source: null, type: string, { x, y }: { x: number; y: number }) => [
      type,
      x,
      y,
    ],
    CGEventCreateScrollWheelEvent2: made,
    CGEventSetIntegerValueField: add,
    CGEventKeyboardSetUnicodeString: add,
    CGEventSetFlags() {},
    CGEventPost: (_place: number, event: unknown[]) => posted.push(event.join(' ')),
    NSThread: { sleepForTimeInterval() {} },
  })
  const ObjC = { import() {}, bindFunction() {} }
  runInNewContext(`${source}\nif (typeof run === 'function') run(values)`, { $, ObjC, values })
  return posted
}

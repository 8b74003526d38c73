import type { Point } from '../geometry'
import type { KeyStroke } from './keyStroke'

/**
 * What a page reports to the main process besides its messages. It is sent through the browser, which works on any
 * page.
 */
export type Notice =
  | ['hello', word: string, origin: string]
  | ['focus', focused: boolean]
  /** The person pressed something, with the mouse, a finger, Enter or the space bar. */
  | ['press']
  /** The person is typing. What they type isn't reported. */
  | ['typing']
  | ['title', title: string]
  | ['size', width: number, height: number]
  | ['open', url: string, frameName: string, inBackground: boolean]
  | ['navigate', url: string]
  | ['hover', url: string]
  /** The pointer's position on the screen, when it enters, presses or leaves. */
  | ['pointer', at: Point]
  | ['menu', params: ContextMenuParams]
  /** A key was pressed. This is reported before the page gets the key. */
  | ['key', input: KeyInput]
  | ['mouse', input: MouseInput]
  | ['full-screen', on: boolean]
  /** The page asks to show notifications, and waits for the answer. */
  | ['notifications']
  /** A key combination that the page hasn't used. */
  | ['shortcut', stroke: KeyStroke]

/** A function key, Escape, or a key combination with Control, Command or Alt. Typed text is never reported. */
export interface KeyInput extends KeyStroke {
  type: 'keyDown'
  isAutoRepeat: boolean
}

/** Only the buttons with which a browser moves through its history are reported. */
export interface MouseInput {
  type: 'mouseUp'
  button: 'back' | 'forward'
}

export interface ContextMenuParams {
  /** The position within the frame that was clicked. */
  x: number
  y: number
  /** The position on the screen, given only by a child frame, which doesn't know its place in the page. */
  onScreen?: Point
  linkURL: string
  srcURL: string
  mediaType: 'none' | 'image'
  selectionText: string
  isEditable: boolean
  editFlags: Record<'canCut' | 'canCopy' | 'canPaste' | 'canSelectAll', boolean>
}

export const notify = (...notice: Notice): void => notifyShell(JSON.stringify(notice))

import type { Point } from '../geometry'
import type { KeyStroke } from './keyStroke'

/** What a page tells the main process beside its messages. It goes through the browser and gets through on any page. */
export type Notice =
  | ['hello', word: string, origin: string]
  | ['focus', focused: boolean]
  /** With the mouse, a finger, Enter or the space bar. */
  | ['press']
  /** Somebody types, but not what. */
  | ['typing']
  | ['title', title: string]
  | ['size', width: number, height: number]
  | ['open', url: string, frameName: string, inBackground: boolean]
  | ['navigate', url: string]
  | ['hover', url: string]
  /** On the screen, when it comes, presses or leaves. */
  | ['pointer', at: Point]
  | ['menu', params: ContextMenuParams]
  /** Before the page has it. */
  | ['key', input: KeyInput]
  | ['mouse', input: MouseInput]
  | ['full-screen', on: boolean]
  /** The page wants to show them, and waits. */
  | ['notifications']
  /** The page had no use for it. */
  | ['shortcut', stroke: KeyStroke]

/** A key that commands: a function key, Escape, or any with Control, Command or Alt. What is typed is never told. */
export interface KeyInput extends KeyStroke {
  type: 'keyDown'
  isAutoRepeat: boolean
}

/** Only the buttons that a browser would go through its history for are told. */
export interface MouseInput {
  type: 'mouseUp'
  button: 'back' | 'forward'
}

export interface ContextMenuParams {
  /** Within the frame that was clicked. */
  x: number
  y: number
  /** From a frame in the page, which doesn't know where it lies. */
  onScreen?: Point
  linkURL: string
  srcURL: string
  mediaType: 'none' | 'image'
  selectionText: string
  isEditable: boolean
  editFlags: Record<'canCut' | 'canCopy' | 'canPaste' | 'canSelectAll', boolean>
}

export const notify = (...notice: Notice): void => notifyShell(JSON.stringify(notice))

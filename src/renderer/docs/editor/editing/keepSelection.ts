import { rangeIn } from './caret'

/** A text field gets its selection back with the focus, after a dialog say. An editable element would begin at its top. */
export function keepSelectionAcrossFocus(root: HTMLElement, listening: AddEventListenerOptions): void {
  let left: { editable: EventTarget | null; range?: Range } | undefined

  function remember({ target }: FocusEvent) {
    left = { editable: target, range: rangeIn(root)?.cloneRange() }
  }

  function restore({ target }: FocusEvent) {
    const range = left?.editable === target ? left.range : undefined
    // A range whose blocks were drawn anew has slipped up to the root.
    if (!range || range.startContainer === root) return
    getSelection()?.setBaseAndExtent(
      range.startContainer,
      range.startOffset,
      range.endContainer,
      range.endOffset,
    )
  }

  root.addEventListener('focusout', remember, listening)
  root.addEventListener('focusin', restore, listening)
}

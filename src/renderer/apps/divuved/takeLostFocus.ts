/** A `ref` for a control that replaces the one which had the focus. It takes it from nobody who still has it. */
export function takeLostFocus(control: HTMLElement | null): void {
  if (document.activeElement === document.body) control?.focus({ preventScroll: true })
}

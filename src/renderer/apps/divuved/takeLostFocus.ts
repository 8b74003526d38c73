/** A `ref` for a control that replaces the focused one. Takes the focus only if nothing else has it. */
export function takeLostFocus(control: HTMLElement | null): void {
  if (document.activeElement === document.body) control?.focus({ preventScroll: true })
}

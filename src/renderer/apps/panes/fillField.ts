const TEXT_LIKE = /^(text|search|email|tel|url|number|date|datetime-local|time|month|week|range|color)$/

/** Returns why the field can't be filled, or undefined. */
export function fillField(field: HTMLElement, text: string): string | undefined {
  if (field instanceof HTMLSelectElement) {
    const option = [...field.options].find(
      option => !option.matches(':disabled') && (option.value === text || option.label === text),
    )
    if (!option) return 'Choose one of the listed options.'
    field.selectedIndex = option.index
  } else if (
    field instanceof HTMLTextAreaElement ||
    (field instanceof HTMLInputElement && TEXT_LIKE.test(field.type))
  ) {
    if (field.readOnly) return 'This field is read-only.'
    // React wraps the element's own setter, and would ignore the event as one without a change.
    Reflect.set(Object.getPrototypeOf(field), 'value', text, field)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  } else return 'This control cannot be filled.'
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

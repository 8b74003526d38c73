/**
 * Whether a screen may take the focus as it appears. Its data can come late, when the person already types somewhere
 * else, or reads a menu that would close.
 */
export const isFocusFree = (): boolean =>
  !document.activeElement?.closest(':read-write, .ui-float[data-state="open"]')

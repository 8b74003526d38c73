export interface KeyDown {
  key: string
  control: boolean
  meta: boolean
  alt: boolean
  shift: boolean
  isAutoRepeat: boolean
}

const WITH_SHIFT: Record<string, string> = { ArrowLeft: 'Mod+Shift+Left', ArrowRight: 'Mod+Shift+Right' }

/** The name of a tab command. It tells what a crash or a hang followed, also when the page could report nothing more. */
export function tabShortcut({ key, control, meta, alt, shift, isAutoRepeat }: KeyDown): string | undefined {
  if (isAutoRepeat || alt || !(control || meta)) return undefined
  if (shift) return WITH_SHIFT[key]
  return /^[ntw1-9]$/i.test(key) ? `Mod+${key.toUpperCase()}` : undefined
}

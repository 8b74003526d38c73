export interface KeyDown {
  key: string
  control: boolean
  meta: boolean
  alt: boolean
  shift: boolean
  isAutoRepeat: boolean
}

const WITH_SHIFT: Record<string, string> = { ArrowLeft: 'Mod+Shift+Left', ArrowRight: 'Mod+Shift+Right' }

/** The name of a tab command. Tells what came before a crash or a hang, even if the page couldn't report it. */
export function tabShortcut({ key, control, meta, alt, shift, isAutoRepeat }: KeyDown): string | undefined {
  if (isAutoRepeat || alt || !(control || meta)) return undefined
  if (shift) return WITH_SHIFT[key]
  return /^[ntw1-9]$/i.test(key) ? `Mod+${key.toUpperCase()}` : undefined
}

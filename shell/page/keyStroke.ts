export interface Modifiers {
  control: boolean
  alt: boolean
  shift: boolean
  meta: boolean
}

/** A pressed key: what it types, and its position on the keyboard. */
export interface KeyStroke extends Modifiers {
  key: string
  code: string
}

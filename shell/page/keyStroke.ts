export interface Modifiers {
  control: boolean
  alt: boolean
  shift: boolean
  meta: boolean
}

/** A key that went down, by what it types and by where it lies on the keyboard. */
export interface KeyStroke extends Modifiers {
  key: string
  code: string
}

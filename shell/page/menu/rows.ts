/** A menu in the form in which the page that draws it gets it. */
export interface MenuRow {
  id: number
  separator: boolean
  label: string
  enabled: boolean
  shortcut?: string
  /** The rows of the row's submenu. */
  rows?: MenuRow[]
}

export interface MenuRequest {
  rows: MenuRow[]
  x: number
  y: number
  fromKeyboard: boolean
}

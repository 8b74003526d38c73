/** A menu as it travels to whoever draws it. */
export interface MenuRow {
  id: number
  separator: boolean
  label: string
  enabled: boolean
  shortcut?: string
  /** Its submenu. */
  rows?: MenuRow[]
}

export interface MenuRequest {
  rows: MenuRow[]
  x: number
  y: number
  fromKeyboard: boolean
}

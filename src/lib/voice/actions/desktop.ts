import type { MacAccess } from '../../computerUse/macAccess'
import type { Rectangle } from '../../windows/layout/grid'
import type { Mac } from './mac/runner'

export type Point = Pick<Rectangle, 'x' | 'y'>

export interface Display {
  bounds: Rectangle
  workArea?: Rectangle
}

/** What spoken actions work with. */
export interface Desktop {
  mac: Mac
  /** Whether the screen may be recorded, and macOS's own question for it. */
  access: Pick<MacAccess, 'computerUsePermissionStatus' | 'prompt'>
  /** This application's and its browser's. */
  ownProcessIds(): readonly number[]
  home: string
  screenshotFolder: string
  clipboard: { readText(): Promise<string>; writeText(text: string): Promise<void> }
  screen: {
    getPrimaryDisplay(): Display | undefined
    getDisplayNearestPoint(point: Point): Display | undefined
    getCursorScreenPoint(): Point | undefined
  }
  /** For web addresses, which it checks. */
  openOrdinaryExternal(url: string): Promise<void>
  /** Checks nothing. */
  openExternal(url: string): Promise<void>
  showItemInFolder(path: string): void
  approveReadPath(path: string): Promise<void>
  safeProjectPathAsync(path: string): Promise<string | null>
}

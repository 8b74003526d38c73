/** Measurements by a page script, which its driver judges. */

export interface Viewport {
  width: number
  height: number
}

export interface Rect extends Viewport {
  left: number
  top: number
  right: number
  bottom: number
}

export interface PageWidths {
  documentWidth: number
  viewportWidth: number
}

export const fitsWindow = ({ documentWidth, viewportWidth }: PageWidths): boolean =>
  documentWidth <= viewportWidth + 2

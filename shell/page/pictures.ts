/** A page that comes from a server can't load from the disk. Its pictures that try are led to where the shell shows them. */
import { PICTURE_ORIGIN } from '../addresses'

export function showPicturesFromDisk(): void {
  window.addEventListener(
    'error',
    event => {
      const picture = event.target
      if (!(picture instanceof HTMLImageElement) || !picture.src.startsWith('file:///')) return
      // The page hears of a failure only if this fails too.
      event.stopImmediatePropagation()
      picture.src = PICTURE_ORIGIN + picture.src.slice('file://'.length)
    },
    { capture: true },
  )
}

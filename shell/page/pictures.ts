/**
 * Lets a page that comes from a server show pictures from the disk. It can't load them itself, so the address of such a
 * picture is changed to one where the shell serves it.
 */
import { PICTURE_ORIGIN } from '../addresses'

export function showPicturesFromDisk(): void {
  window.addEventListener(
    'error',
    event => {
      const picture = event.target
      if (!(picture instanceof HTMLImageElement) || !picture.src.startsWith('file:///')) return
      // The page gets an error event only if the second address fails, too.
      event.stopImmediatePropagation()
      picture.src = PICTURE_ORIGIN + picture.src.slice('file://'.length)
    },
    { capture: true },
  )
}

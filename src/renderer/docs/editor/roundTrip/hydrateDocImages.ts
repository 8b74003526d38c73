import { resolveDocImagePath } from '../../../../lib/docs/markdown/resolveDocImagePath'

/** An absolute path in, a data address or nothing out. */
export type PictureReader = (path: string) => Promise<string | null | undefined>

interface Reads {
  documentPath: string
  inFlight: Map<string, ReturnType<PictureReader>>
}

const readsOf = new WeakMap<Element, Reads>()

/** Shows the pictures that a document links by a path. Each keeps the link as written, which is what gets saved. */
export async function hydrateDocImages(
  root: Element,
  documentPath: string | undefined,
  readPicture: PictureReader,
): Promise<void> {
  if (!documentPath) return void readsOf.delete(root)
  if (readsOf.get(root)?.documentPath !== documentPath)
    readsOf.set(root, { documentPath, inFlight: new Map() })
  const reads = readsOf.get(root)!

  const read = (path: string) => {
    const reading =
      reads.inFlight.get(path) ??
      readPicture(path)
        // A picture that can't be read shows its alternative text.
        .catch(() => undefined)
        .finally(() => reads.inFlight.delete(path))
    reads.inFlight.set(path, reading)
    return reading
  }

  const pictures = root.querySelectorAll<HTMLImageElement>('img[data-md-image]:not([data-md-src])')
  await Promise.all(
    Array.from(pictures, async picture => {
      const link = picture.getAttribute('src') ?? ''
      const path = resolveDocImagePath(documentPath, link)
      const address = path && (await read(path))
      if (!address || readsOf.get(root) !== reads) return
      if (!root.contains(picture) || picture.getAttribute('src') !== link) return
      picture.dataset.mdSrc = link
      picture.src = address
    }),
  )
}

/** The elements of the copy that match, each with the live one that it was copied from. */
export type Pairs = <Kind extends Element = HTMLElement>(
  selector: string,
  within?: Element,
) => { copied: Kind; live: Kind }[]

/** Pairs them before anything changes, so they stay paired however the copy is rearranged. */
export function pairWithCopy(root: HTMLElement): { copy: HTMLElement; pairs: Pairs } {
  const copy = root.cloneNode(true) as HTMLElement
  const originals = root.querySelectorAll('*')
  const liveOf = new Map(Array.from(copy.querySelectorAll('*'), (copied, at) => [copied, originals[at]]))
  return {
    copy,
    pairs: <Kind extends Element>(selector: string, within: Element = copy) =>
      Array.from(within.querySelectorAll<Kind>(selector))
        .filter(copied => liveOf.has(copied))
        .map(copied => ({ copied, live: liveOf.get(copied) as Kind })),
  }
}

export function bakeStyles(live: Element, copied: ElementCSSInlineStyle, ...properties: string[]): void {
  const computed = getComputedStyle(live)
  for (const property of properties) copied.style.setProperty(property, computed.getPropertyValue(property))
}

/** Words that suggest buying, sending or deleting. Every gate for clicks uses these. */

/** For unchanged labels. */
export const PRICE = /[$£€¥₹]\s?\d|\d\s?[$£€¥₹]|\b(?:usd|eur|gbp)\s?\d/i

/** For names, ids and addresses, after `normalizeWords`. */
export const RISKY_NAMES =
  /checkout|purchase|payment|subscribe|\/buy\/|place ?(?:your ?)?order|buy ?now|one ?click|\b(?:buy|pay|send|submit|confirm|delete|cancel|remove|rent)\b/

/** Turns "placeYourOrder1" and "buy-now-button" into plain words. */
export const normalizeWords = (value = ''): string =>
  value
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/[\s_-]+/g, ' ')
    .trim()
    .toLowerCase()

export function riskyPath(url = ''): boolean {
  if (!URL.canParse(url)) return false
  const { pathname, search } = new URL(url)
  return RISKY_NAMES.test(normalizeWords(pathname + search))
}

/** Headings and landmarks, by which a person finds their way on a page. */
import {
  attribute,
  clean,
  firstTextOf,
  labelledBy,
  OWN_TEXT,
  shownText,
  tagOf,
  withRole,
} from './elements.page.js'

/** @import { AnyElement } from './elements.page.js' */

/** @type {Record<string, string>} */
export const IMPLICIT_ROLES = {
  main: 'main',
  nav: 'navigation',
  header: 'banner',
  footer: 'contentinfo',
  aside: 'complementary',
  form: 'form',
  section: 'region',
}

export const HEADINGS = 'h1, h2, h3, h4, h5, h6'
export const LANDMARKS = [
  ...Object.keys(IMPLICIT_ROLES),
  withRole(...Object.values(IMPLICIT_ROLES), 'search'),
].join()

/** @param {AnyElement} heading */
export const levelOf = heading => Number(heading.tagName[1])

/** @param {AnyElement} heading */
export const headingText = heading => firstTextOf(heading, [...OWN_TEXT, 'aria-label'])

/** @param {AnyElement} landmark */
export const landmarkKind = landmark => ({
  tag: tagOf(landmark),
  role: clean(attribute(landmark, 'role')) || IMPLICIT_ROLES[tagOf(landmark)] || '',
})

/** @param {AnyElement} landmark */
export const ariaLabel = landmark =>
  clean(attribute(landmark, 'aria-label')) || clean(labelledBy(landmark).map(shownText).join(' '))

/** @param {AnyElement} landmark */
export function landmarkLabel(landmark) {
  const heading = /** @type {AnyElement | null} */ (landmark.querySelector(HEADINGS))
  return ariaLabel(landmark) || (heading ? shownText(heading) : '')
}

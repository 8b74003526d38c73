/**
 * Everybody who publishes a document on this computer has a page of their own. The document's record is that of whoever
 * published it last, and holds those of the others in `others`.
 */
import { type Fields, listOf, recordOf } from '../../base/json/fields'

export const pagesIn = ({ others, ...last }: Fields): Fields[] => [last, ...listOf(others).map(recordOf)]

/** Earlier versions noted no owner: such a page may be anybody's. */
const isOf = (page: Fields, owner: unknown) => (page.owner ?? owner) === owner

/** Empty when `owner` has no page. */
export const pageOf = (record: Fields, owner: string): Fields =>
  pagesIn(record).find(page => isOf(page, owner)) ?? {}

/** Replaces this owner's page, or removes it without `page`. */
export function withPageOf(record: Fields, owner: unknown, page: Fields | undefined): Fields | undefined {
  const theirs = pagesIn(record).filter(other => !isOf(other, owner))
  const [last, ...others] = page ? [page, ...theirs] : theirs
  return last && { ...last, others: others.length > 0 ? others : undefined }
}

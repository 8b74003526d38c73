import { type Fields, recordOf } from '../base/json/fields'

/**
 * The person's businesses, as the workspace picker and the list of businesses answer them: a bare list, or one under
 * `businesses`. Nothing when the answer holds no list.
 */
export function businessRows(answer: unknown): Fields[] | undefined {
  const rows = recordOf(answer).businesses ?? answer
  return Array.isArray(rows) ? rows.map(recordOf) : undefined
}

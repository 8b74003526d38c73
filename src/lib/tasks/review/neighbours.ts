import type { CompanyShapeStatus } from '../../../types'

/** What the review inbox asks of other areas. */
export interface ReviewInboxNeighbours {
  buildCompanyShapeStatus(projectRoot: string): Promise<CompanyShapeStatus>
}

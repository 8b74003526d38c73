/** What the cadence asks of areas that it doesn't know. Its script hands in the answers. */

export interface CompanyShapeNeighbour {
  /** Whether `scripts/company-shape-status` is there to be asked. Without it there is no proof to maintain. */
  hasStatusScript: boolean
}

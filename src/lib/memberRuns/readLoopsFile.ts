import { createFreshFlights } from '../base/async/singleFlight'
import type { StrictJson } from '../base/files/strictJson'
import { readJsonStrict } from '../projects/ownFiles'
import { projectMemberLoopsStatePath } from './loopFiles'

/** Listing a team asks for all members at once. */
const shareReading = createFreshFlights<StrictJson>()

/** The file with every member's switch and limits. The answer is everybody's: nobody may change it. */
export const readLoopsFile = (root: string): Promise<StrictJson> =>
  shareReading(root, () => readJsonStrict(projectMemberLoopsStatePath(root)))

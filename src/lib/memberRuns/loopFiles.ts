/** Where the loops of a project's members keep their state. The command-line tool and the scripts use the same files. */
import { join } from 'node:path'

/** Every member's keep-working switch and spend limit. */
export const projectMemberLoopsStatePath = (root: string): string =>
  join(root, '.nuvro/state/member-loops.json')

/** A member's newest result, its lease, the request that it stop, the day's spend, its last steps, or its trials. */
export const memberLoopFilePath = (
  root: string,
  slug: string,
  kind: 'latest' | 'lock' | 'stop' | 'spend' | 'activity' | 'learning',
): string => join(root, '.nuvro/state/member-loops', `${slug}.${kind}.json`)

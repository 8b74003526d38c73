import { dirname } from 'node:path'
import { recordOf } from '../../base/json/fields'
import { readdir } from '../../projects/ownFiles'
import { readProjectJson } from '../../projects/projectJson'
import { memberLoopFilePath } from '../loopFiles'
import { leaseHolderIsAlive } from './leaseHolder'

/** Slugs of the members at work, whoever started them. */
export async function leaseHolders(root: string): Promise<string[]> {
  const names = await readdir(dirname(memberLoopFilePath(root, '', 'lock'))).catch(() => [])
  const slugs = names.flatMap(name => /^(.+)\.lock\.json$/.exec(name)?.[1] ?? [])
  const atWork = slugs.map(async slug => {
    const lease = recordOf(await readProjectJson(root, memberLoopFilePath(root, slug, 'lock')))
    return (await leaseHolderIsAlive(lease)) ? [slug] : []
  })
  return (await Promise.all(atWork)).flat()
}

/** The features that a project keeps beside its team, a folder each. */
import { join } from 'node:path'
import type { ProjectFeatureSummary } from '../../../types'
import { listProjectNuvroDirs } from '../../docs/projectNotes/subjectFolders'
import { readTextOrEmpty } from '../../projects/ownFiles'
import { titleOf } from '../memberFiles'

/** Such as `> **Status:** planned`. */
const STATUS = /^>[ \t]*\*{0,2}Status:?\*{0,2}:?[ \t]+(.+)$/im

export async function listProjectFeatures(root: string): Promise<ProjectFeatureSummary[]> {
  const slugs = await listProjectNuvroDirs(root, 'features')
  return Promise.all(
    slugs.map(async slug => {
      const idea = await readTextOrEmpty(join(root, 'nuvro/features', slug, 'idea.md'))
      const status = STATUS.exec(idea)?.[1] ?? ''
      return {
        slug,
        title: titleOf(idea) || slug,
        status: status
          .trim()
          .replace(/^\*+|\*+$/g, '')
          .trim(),
      }
    }),
  )
}

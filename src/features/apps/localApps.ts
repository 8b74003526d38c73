/** The person's own apps, their entries, and which app each window has open. All belong to a registered project. */
import type { MainBridge } from '../../../bridge/main'
import type { LocalCatalog } from '../../lib/apps/local/localCatalog'
import type { MakeApp } from '../../lib/apps/local/makeApp'
import { answerOrRefuse } from '../../lib/base/answers'
import type { PageMessage } from '../../lib/security/pages'

export interface LocalAppsNeeds {
  bridge: MainBridge
  localCatalog: () => Promise<LocalCatalog>
  makeApp: MakeApp
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  /** The window's number among those of this launch, from 1. */
  slotOf: (message: PageMessage) => number | undefined
}

export function localAppsFeature(needs: LocalAppsNeeds): void {
  const { bridge, makeApp } = needs

  const inProject = <Answer>(
    path: unknown,
    work: (projectPath: string, catalog: LocalCatalog) => Promise<Answer>,
    refusal = 'Choose a local project.',
  ) =>
    answerOrRefuse(async () => {
      const projectPath = await needs.safeProjectPathAsync(path)
      if (!projectPath) throw new Error(refusal)
      return work(projectPath, await needs.localCatalog())
    })

  function slotOf(message: PageMessage): number {
    const slot = needs.slotOf(message)
    if (!slot) throw new Error('No Nuvro window is ready.')
    return slot
  }

  bridge.handle('createLocalApp', ({ projectPath, request }) =>
    inProject(
      projectPath,
      path => makeApp(path, request),
      'Choose a project first. Your app is saved inside it.',
    ),
  )
  bridge.handle('getLocalApp', ({ projectPath, slug }) =>
    inProject(projectPath, (path, catalog) => catalog.readData(path, slug)),
  )
  bridge.handle('mutateLocalApp', change =>
    inProject(change?.projectPath, (projectPath, catalog) => catalog.mutate({ ...change, projectPath })),
  )
  bridge.handle('getAppsNavigation', ({ projectPath }, message) =>
    inProject(projectPath, (path, catalog) => catalog.readNavigation(slotOf(message), path)),
  )
  bridge.handle('saveAppsNavigation', ({ projectPath, state }, message) =>
    inProject(
      projectPath,
      async (path, catalog) => void (await catalog.saveNavigation(slotOf(message), path, state)),
    ),
  )
}

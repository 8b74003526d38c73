import type { MainBridge } from '../../../bridge/main'
import type { AppScreens } from '../../lib/apps/appScreens'
import type { GeneratedBlocks } from '../../lib/apps/generation/generatedBlocks'
import { answerOrRefuse } from '../../lib/base/answers'
import { recordOf, textOf } from '../../lib/base/json/fields'

export interface AppsFeatureNeeds {
  bridge: MainBridge
  screens: AppScreens
  blocks: GeneratedBlocks
}

export function appsFeature({ bridge, screens, blocks }: AppsFeatureNeeds): void {
  bridge.handle('listApps', async payload => ({
    apps: [],
    ...(await answerOrRefuse(async () => ({
      ok: true,
      apps: await screens.listApps(textOf(payload.projectPath)),
    }))),
  }))

  // Also answers `getDocAppExperience`, which shares its channel.
  bridge.handle('getAppExperience', async payload => {
    const { docPath, slug = payload, projectPath } = recordOf(payload)
    const answer = await answerOrRefuse(() =>
      typeof docPath === 'string'
        ? screens.buildDocAppExperience(docPath)
        : screens.appExperience(slug, textOf(projectPath) || undefined),
    )
    return { experience: null, ...answer }
  })

  bridge.handle('generateAppExperience', payload =>
    answerOrRefuse(() => screens.generateAppExperience(payload)),
  )
  bridge.handle('blockLlm', payload =>
    answerOrRefuse(() => blocks.blockLlm(payload.prompt), 'LLM block failed'),
  )
  bridge.handle('blockImage', payload =>
    answerOrRefuse(() => blocks.blockImage(payload.prompt), 'Image block failed'),
  )
}

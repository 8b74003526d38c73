/**
 * Research campaigns. The command-line tool and the campaigns' folders hold them; all requests go through here. A
 * failed operation throws a sentence for the person.
 */
import { isDeepStrictEqual } from 'node:util'
import type { CampaignDetail } from '../../../types'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import type { MarkdownStore } from '../../docs/versions/markdownStore'
import { createCampaignIndex } from './campaignIndex'
import type { CampaignProcesses } from './campaignProcesses'
import { createCampaignTool } from './campaignTool'
import { projectCampaigns } from './halls'
import { createStarting } from './starting'
import { createSteering } from './steering'
import type { AskModel } from './team/askModel'
import { createOneOnOnes } from './team/oneOnOnes'
import { createRoster } from './team/roster'
import type { PublishLab } from './townLab/labPublisher'
import { labView } from './townLab/labView'
import { createViews } from './views'

export interface ZeroDizevudiNeeds {
  indexFile: string
  logDir: string
  queueFileOperation: QueueFileOperation
  changeMarkdown: MarkdownStore['changeMarkdown']
  processes: CampaignProcesses
  askModel: AskModel
  publishLab: PublishLab
  /** The signed-in person, as `accountOwner` names them. */
  whoIsIn: () => Promise<string>
  now?: () => number
}

export type ZeroDizevudi = ReturnType<typeof createZeroDizevudi>

const NO_TOOL = 'This needs the Nuvro CLI with campaigns (nuvro campaign). Update nuvro, then reopen the app.'

export function createZeroDizevudi(needs: ZeroDizevudiNeeds) {
  const { logDir, processes, askModel, publishLab, now = Date.now } = needs
  const index = createCampaignIndex(needs.indexFile, needs.queueFileOperation, needs.whoIsIn)
  const tool = createCampaignTool(processes)
  const views = createViews({ tool, index, logDir, isAlive: processes.isAlive })

  return {
    ...createStarting(tool, index, now),
    ...createSteering({ tool, index, processes, logDir }),
    ...createRoster(tool, index, needs.changeMarkdown),
    ...createOneOnOnes({ tool, index, askModel, now }),
    status: async () => ({ cli: await tool.resolveCli(NO_TOOL) }),
    list: views.list,
    seen: index.seen,
    worldLab: index.worldLab,
    setWorldLab: index.setWorldLab,
    projectCampaigns: (folder: string) => projectCampaigns(tool, folder),

    async view(id: string) {
      const view = await views.view(id)
      // The town must not delay or break a view.
      void showInTown(view).catch(() => {})
      return view
    },
  }

  async function showInTown(view: CampaignDetail): Promise<void> {
    const worldLab = await index.worldLab()
    const isWanted = async () => isDeepStrictEqual(await index.worldLab(), worldLab)
    if (worldLab.slug) publishLab(worldLab.slug, labView({ ...view, worldLab }), isWanted)
  }
}

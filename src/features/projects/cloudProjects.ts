import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import type { CloudWorkspaces } from '../../lib/projects/cloud/cloudWorkspaces'
import type { FirstProjects } from '../../lib/projects/cloud/firstProjects'
import type { LocalBusinesses } from '../../lib/projects/cloud/localBusinesses'
import type { PageMessage } from '../../lib/security/pages'

export interface CloudProjectsFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  workspaces: CloudWorkspaces
  firstProjects: FirstProjects
  businesses: LocalBusinesses
}

const UNTRUSTED = refuse('Untrusted window.')

export function cloudProjectsFeature(needs: CloudProjectsFeatureNeeds): void {
  const { bridge, isTrustedSender, workspaces, firstProjects, businesses } = needs
  const trusted =
    <Answer>(work: (request: unknown) => Answer) =>
    (request: unknown, message: PageMessage) =>
      isTrustedSender(message) ? work(request) : UNTRUSTED

  bridge.handle('listCloudWorkspaces', workspaces.list)
  bridge.handle('addCloudProject', ({ workspace }) => workspaces.addAsProject(workspace))

  bridge.handle('bootstrapCloudProject', firstProjects.bootstrapCloudProject)
  bridge.handle('bootstrapPersonalProject', ({ name }) => firstProjects.bootstrapPersonalProject(name))
  bridge.handle('bootstrapTalkFirstProject', ({ name }) => firstProjects.bootstrapTalkFirstProject(name))

  bridge.handle('listLocalBusinesses', (_, message) =>
    isTrustedSender(message)
      ? businesses.list()
      : { ...UNTRUSTED, businesses: [], bindings: [], maxBindings: 0 },
  )
  bridge.handle('linkLocalBusiness', trusted(businesses.link))
  bridge.handle('unlinkLocalBusiness', trusted(businesses.unlink))
  bridge.handle('publishLocalBusinessArtifact', trusted(businesses.publish))
}

import type { MainBridge } from '../../../bridge/main'
import type { DeskRequests } from '../../lib/integrations/crm/desk/deskRequests'
import type { LocalCrm } from '../../lib/integrations/crm/local/localCrm'

export interface CrmFeatureNeeds {
  bridge: MainBridge
  local: LocalCrm
  desk: DeskRequests
}

export function crmFeature({ bridge, local, desk }: CrmFeatureNeeds): void {
  bridge.handle('crmMutate', local.mutate)
  bridge.handle('crmMakeView', local.makeView)

  bridge.handle('crmWorkspaces', desk.workspaces)
  bridge.handle('crmInstall', desk.install)
  bridge.handle('crmDeskToday', desk.today)
  bridge.handle('crmDeskSend', desk.send)
  bridge.handle('crmDeskMark', desk.mark)
  bridge.handle('crmDeskCheckReplies', desk.checkReplies)
  bridge.handle('crmDeskImport', desk.importLeads)
}

import type { MainBridge } from '../../../bridge/main'
import type { MailService } from '../../lib/integrations/mail/mailService'
import type { GoogleScoped } from './googleRequests'

export interface MailFeatureNeeds {
  bridge: MainBridge
  googleScoped: GoogleScoped
  mail: MailService
}

export function mailFeature({ bridge, googleScoped, mail }: MailFeatureNeeds): void {
  bridge.handle('getInboxSnapshot', googleScoped(mail.loadInboxSnapshot))
  bridge.handle('getInboxMessage', googleScoped(mail.loadInboxMessageDetail))
  bridge.handle('inboxAction', googleScoped(mail.runInboxAction, { isWrite: true }))
  bridge.handle('inboxSend', googleScoped(mail.runInboxSend, { isWrite: true }))
  bridge.handle('inboxBulkArchive', googleScoped(mail.bulkArchiveInboxNoise, { isWrite: true }))
}

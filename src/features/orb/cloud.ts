import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { recordOf } from '../../lib/base/json/fields'
import type { DesktopOrbCloud } from '../../lib/orb/cloud/desktopOrbCloud'
import type { IsTrustedSender } from '../../lib/security/trustedSender'

export interface OrbCloudNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  desktopOrbCloud: DesktopOrbCloud
}

export function orbCloudFeature({ bridge, isTrustedSender, desktopOrbCloud }: OrbCloudNeeds): void {
  bridge.handle('desktopOrbCloud', (payload, message) => {
    if (!isTrustedSender(message)) return refuse('Untrusted window.')
    const isAlive = () => !message.sender.isDestroyed()
    return answerOrRefuse(async () => ({
      ...(await desktopOrbCloud.invoke(recordOf(payload), isAlive)),
      ok: true,
    }))
  })
}

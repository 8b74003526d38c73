/** The requests of a window's Orb tab. No answer contains the orb's link. */
import type { MainBridge } from '../../../bridge/main'
import type { OrbTabs } from '../../lib/orb/tabs/orbTabs'
import { type IsTrustedSender, trustedOnly } from '../../lib/security/trustedSender'

export interface OrbTabsFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  orbTabs: OrbTabs
  safeProjectPathAsync(path: unknown): Promise<string | null>
  defaultSpawnCwdAsync(): Promise<string>
}

export function orbTabsFeature({ bridge, isTrustedSender, orbTabs, ...folders }: OrbTabsFeatureNeeds): void {
  const trusted = trustedOnly(isTrustedSender)

  bridge.handle('orbOpen', async (payload, message) => {
    if (!isTrustedSender(message)) return { ok: false, reason: 'untrusted' }
    const ticket = orbTabs.begin(message.sender)
    const root =
      (await folders.safeProjectPathAsync(payload?.projectPath)) ?? (await folders.defaultSpawnCwdAsync())
    const result = await orbTabs.open(message.sender, root, ticket)
    if (result.ok) return { ok: true, reused: result.reused }
    const { reason, line, installCommand } = result
    return { ok: false, reason, line, installCommand }
  })

  bridge.handle(
    'orbSetBounds',
    trusted((rectangle, { sender }) => {
      orbTabs.setBounds(sender, rectangle)
      return { ok: true }
    }),
  )

  bridge.handle(
    'orbSetVisible',
    trusted(({ visible }, { sender }) => {
      orbTabs.setVisible(sender, visible)
      return { ok: true }
    }),
  )
}

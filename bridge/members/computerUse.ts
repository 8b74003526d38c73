import type { ComputerUseStatus, Result } from '../../src/types'
import { bareRequest, event, request } from '../kinds'

/**
 * Lets an engine use this computer's screen, keyboard and pointer. In a page, these members are in
 * `tarquen.computerUse`.
 */
export const computerUse = {
  'computerUse.getStatus': bareRequest<ComputerUseStatus>().on('tarquen:computer-use-status'),
  'computerUse.setEnabled': request<{ enabled: boolean }, ComputerUseStatus>().from((enabled: boolean) => ({
    enabled: enabled === true,
  })),
  'computerUse.openPermissionPane': request<{ pane: 'screen' | 'accessibility' }, Result>().args('pane'),
  'computerUse.removeAllowedApp': request<{ name: string }, ComputerUseStatus>().args('name'),
  'computerUse.stop': bareRequest<{
    ok: true
    stopped: boolean
    requestId?: string
    status: ComputerUseStatus
  }>(),
  'computerUse.onStateChange': event<Partial<ComputerUseStatus> | undefined>().on(
    'tarquen:computer-use-state',
  ),
}

import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import type { InstallBootstrapTool } from '../../lib/productCli/installers/installBootstrapTool'
import type { PageMessage } from '../../lib/security/pages'

export interface InstallersNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  hasBootstrapInstallerConfirmation: (payload: unknown) => boolean
  installBootstrapTool: InstallBootstrapTool
  /** Makes everybody who remembers which tools are ready look again. */
  forgetReadiness: () => void
}

/** Installs a coding tool for a person who has just confirmed it. */
export function installersFeature(needs: InstallersNeeds): void {
  const { bridge, isTrustedSender, hasBootstrapInstallerConfirmation, installBootstrapTool } = needs

  bridge.handle('installBootstrapTool', async (payload, message) => {
    const { tool } = payload
    if (!isTrustedSender(message)) return { ok: false, tool, error: 'untrusted sender' }
    // Looked at after the native question: the fifteen seconds of a confirmation include the answer to it.
    if (!hasBootstrapInstallerConfirmation(payload)) {
      const code = 'confirm_installer_required'
      return { ok: false, tool, code, error: 'confirm installer required' }
    }
    try {
      const result = await installBootstrapTool(tool)
      if (result.ok) needs.forgetReadiness()
      return result
    } catch (error) {
      return { ok: false, tool, error: messageOf(error, 'Installer failed.') }
    }
  })
}

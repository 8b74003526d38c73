import type {
  BootstrapInstallerConfirmation,
  BootstrapInstallResult,
  BootstrapTool,
  CurrentOperatorProfile,
  NuvroReadiness,
  Result,
  TarquenConfig,
} from '../../src/types'
import { bareEvent, bareRequest, event, oneWay, request } from '../kinds'

/** The person's sign-in, and whether this computer is ready to work. */
export const account = {
  getConfig: bareRequest<TarquenConfig>(),
  /** Somebody may have signed in or out, be it with the command-line tool. */
  onAccountChanged: bareEvent(),
  /** Says whose things the page shows from now on (`accountOwner`). */
  accountShown: oneWay<{ owner: string }>().args('owner'),
  getCurrentOperator: request<{ projectPath?: string | null }, CurrentOperatorProfile>().args('projectPath'),
  getNuvroReadiness: request<{ cwd?: string }, NuvroReadiness>().args('cwd'),
  installBootstrapTool: request<
    { tool: BootstrapTool; confirmInstaller: BootstrapInstallerConfirmation },
    BootstrapInstallResult
  >().args('tool', 'confirmInstaller'),

  openNuvroLogin: bareRequest<boolean>(),
  /**
   * Makes the sign-in page's links open this application. Returns false if the person has to enter the code themselves.
   */
  receiveNuvroLinks: bareRequest<boolean>(),
  exchangeNuvroCode: request<{ code: string }, Result<{ config?: TarquenConfig }>>().args('code'),
  /** Returns the code of a sign-in that came back before any window listened. It is returned only once. */
  consumeNuvroAuthCode: bareRequest<string | null>(),
  onNuvroAuthCode: event<{ code?: string }>(),
  onNuvroAuthRejected: bareEvent(),
  logoutNuvro: bareRequest<TarquenConfig>(),
  openExternal: request<{ url: string; browser?: 'chrome' }, boolean>().args('url', 'browser'),
}

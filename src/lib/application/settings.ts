/**
 * What can be set from outside the application: the environment first, then the defaults here.
 */

import { MINUTE_MS } from '../base/durations'
import { HOME_PLAYER_MODEL } from '../homePlayer/identity'

/** Names that lead nowhere by definition: until a service is set, no sign-in can reach a stranger's host. */
export const DEFAULT_BACKEND_URL = 'https://api.nuvro.example'
export const DEFAULT_APP_URL = 'https://app.nuvro.example'
export const DEFAULT_WEB_BASE = 'https://nuvro.example'
const DEFAULT_WHITEBOARD_URL = 'https://board.nuvro.example'
const DEFAULT_MUSE_URL = 'https://api.muse.example'
const DEFAULT_MEDIA_HOSTS = 'media.nuvro.example,media.*.nuvro.example'
/** These two are set when a release is built, never from the environment: what comes from there is run. */
export const UPDATE_HOST = 'updates.nuvro.example'
export const DOWNLOAD_PAGE = 'nuvro.example/download'

/** A vendor's install script. It runs only when its digest is the expected one; an empty setting refuses it. */
export interface InstallScript {
  url: string
  sha256: string
}

export interface Settings {
  backendUrl: string
  /** The web app, whose sign-in page opens in the person's browser. */
  appUrl: string
  /** Muse's own service, which gets the person's key for it. */
  museUrl: string
  /** The site that shows the boards of cloud projects. */
  whiteboardUrl: string
  /** The folder with the local board server; empty for the one that a release brings along. */
  whiteboardResources: string
  /** The standalone Whiteboard application has it too. */
  whiteboardPort: number
  /** A second backend that is asked for the person's businesses, with their sign-in, when the first fails. */
  fallbackPickerUrl: string
  /** The only hosts that a feed card's picture is fetched from. A `*` stands for one label, such as a region. */
  mediaHosts: string[]
  claudeInstallScript: InstallScript
  codexInstallScript: InstallScript
  /** The on-device model, with its pinned commit and that of its base. Without a revision it isn't set up. */
  homeModel: { id: string; revision: string; baseRevision: string; site: string }
  /** The release of `uv` with which its Python is built. Without an address, the person's own `uv` is used. */
  uvArchive: InstallScript
  /** After this time an installer's step counts as stuck and is ended. */
  installerStepTimeoutMs: number
  /** Where a developer works on the product's command-line tool; empty for everybody else. */
  nuvroCliCheckout: string
  /** Where the person keeps their workspaces: folder dialogs open there, and career points are looked for there. */
  workspaceFolder: string
  /** What teammates in the world call the person. */
  personName: string
  /** The address under which the product's own agent signs commits. */
  agentCommitEmail: string
  /** The maker's name in reverse, as the system's background services are labelled. */
  launchAgentPrefix: string
  /** The same for the services of single workers, which are only ever cleared away. */
  workerLaunchAgentPrefix: string
}

/** How a setting says yes. Whatever else it holds is a no. */
export const isSwitchedOn = (setting = ''): boolean => /^(1|true|yes|on)$/i.test(setting)

const PLACES =
  /^(PATH|CODEX_HOME|CLAUDE_CONFIG_DIR|TARQUEN_NUVRO_CLI_CHECKOUT|(TARQUEN|QV)_BACKEND_URL|(TARQUEN|NUVRO)_\w+_BIN)$/

/**
 * Where the backend and the programs are, for a job of the system, which inherits nothing. All else stays out: its file
 * is no place for a key.
 */
export const environmentForJobs = (env: NodeJS.ProcessEnv): Record<string, string> =>
  Object.fromEntries(
    Object.entries(env).flatMap(([name, value]) => (value && PLACES.test(name) ? [[name, value]] : [])),
  )

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  return {
    backendUrl: env.TARQUEN_BACKEND_URL || DEFAULT_BACKEND_URL,
    appUrl: env.TARQUEN_APP_URL || DEFAULT_APP_URL,
    museUrl: env.TARQUEN_MUSE_URL || DEFAULT_MUSE_URL,
    whiteboardUrl: env.TARQUEN_WHITEBOARD_URL || DEFAULT_WHITEBOARD_URL,
    personName: env.TARQUEN_PERSON_NAME || 'Person',
    whiteboardResources: env.TARQUEN_WHITEBOARD_RESOURCES ?? '',
    whiteboardPort: Number(env.TARQUEN_WHITEBOARD_PORT) || 8789,
    fallbackPickerUrl: env.TARQUEN_FALLBACK_PICKER_URL ?? '',
    mediaHosts: (env.TARQUEN_MEDIA_HOSTS || DEFAULT_MEDIA_HOSTS).split(/[\s,]+/),
    claudeInstallScript: {
      url: env.TARQUEN_CLAUDE_INSTALL_URL ?? '',
      sha256: env.TARQUEN_CLAUDE_INSTALL_SHA256 ?? '',
    },
    codexInstallScript: {
      url: env.TARQUEN_CODEX_INSTALL_URL ?? '',
      sha256: env.TARQUEN_CODEX_INSTALL_SHA256 ?? '',
    },
    homeModel: {
      id: env.TARQUEN_HOME_MODEL || HOME_PLAYER_MODEL,
      revision: env.TARQUEN_HOME_MODEL_REVISION ?? '',
      baseRevision: env.TARQUEN_HOME_BASE_MODEL_REVISION ?? '',
      site: env.TARQUEN_HOME_MODEL_SITE ?? '',
    },
    uvArchive: { url: env.TARQUEN_UV_URL ?? '', sha256: env.TARQUEN_UV_SHA256 ?? '' },
    installerStepTimeoutMs: Number(env.TARQUEN_INSTALLER_STEP_TIMEOUT_MS) || 15 * MINUTE_MS,
    nuvroCliCheckout: env.TARQUEN_NUVRO_CLI_CHECKOUT ?? '',
    workspaceFolder: env.TARQUEN_WORKSPACE_FOLDER ?? '',
    agentCommitEmail: env.TARQUEN_AGENT_COMMIT_EMAIL || 'agent@nuvro.example',
    launchAgentPrefix: env.TARQUEN_LAUNCH_AGENT_PREFIX || 'example.nuvro',
    workerLaunchAgentPrefix: env.TARQUEN_WORKER_LAUNCH_AGENT_PREFIX || 'example.tarquen',
  }
}

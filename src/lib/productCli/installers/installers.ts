import type { BootstrapTool } from '../../../types'
import type { InstallScript, Settings } from '../../application/settings'
import { NUVRO_CLI_INSTALL_COMMAND } from '../installCommand'
import codexInstaller from './codexInstaller.json'

export interface Installer {
  label: string
  command: string
  verifyCommand: string
  /** How the person undoes the installation; never run from here. */
  rollback: string
  /** False runs both commands without the person's shell profile. */
  loginShell?: boolean
  /** A command that has to be there first. */
  prerequisite?: string
  /** The vendor's script, which the command finds in its environment. It runs only with the expected digest. */
  script?: InstallScript
}

export type InstallScripts = Pick<Settings, 'claudeInstallScript' | 'codexInstallScript'>

/** What the setup screen can install, and how. */
export const bootstrapInstallers = (settings: InstallScripts): Record<BootstrapTool, Installer> => ({
  claude: {
    label: 'Claude',
    command: [
      'script=$(mktemp)',
      `trap 'rm -f "$script"' EXIT`,
      `: "\${INSTALL_SCRIPT_URL:?}" "\${INSTALL_SCRIPT_SHA256:?}"`,
      `curl -fsSL --proto '=https' -o "$script" "$INSTALL_SCRIPT_URL"`,
      'echo "$INSTALL_SCRIPT_SHA256  $script" | shasum -a 256 -c -',
      'bash "$script"',
    ].join(' && '),
    verifyCommand: 'command -v claude >/dev/null 2>&1 && claude --version',
    rollback: 'rm -rf ~/.claude/local ~/.local/bin/claude',
    script: settings.claudeInstallScript,
  },
  codex: { ...codexInstaller, script: settings.codexInstallScript },
  nuvro: {
    label: 'Nuvro CLI',
    command: `command -v npm >/dev/null 2>&1 && ${NUVRO_CLI_INSTALL_COMMAND}`,
    verifyCommand: 'command -v nuvro >/dev/null 2>&1 && nuvro --version',
    rollback: 'npm uninstall -g nuvro',
    prerequisite: 'npm',
  },
})

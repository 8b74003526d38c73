import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serveInstallScript } from '../../../../test/fakes/installScript'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { BootstrapTool } from '../../../types'
import { readSettings } from '../../application/settings'
import { createProcessCapture } from '../../base/process/runProcessCapture'
import { createBootstrapInstall } from './installBootstrapTool'
import type { Installer } from './installers'

/** Installs into a home folder of its own. */
function installing({ env = {} as NodeJS.ProcessEnv, installers = undefined as InstallerTable } = {}) {
  const home = temporaryFolder()
  const logFolder = join(home, 'userData/bootstrap-logs')
  const agentPathEnv = () => ({ PATH: process.env.PATH, HOME: home, TMPDIR: home, ...env })
  const defaultSpawnCwdAsync = async () => home
  const installBootstrapTool = createBootstrapInstall({
    settings: readSettings(env),
    logFolder,
    agentPathEnv,
    defaultSpawnCwdAsync,
    runProcessCapture: createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync }),
    installers,
  })
  return { installBootstrapTool, home, logFolder }
}

type InstallerTable = Record<string, Installer> | undefined

const codexScript = `mkdir -p "$CODEX_INSTALL_DIR"
printf '#!/bin/sh\\necho "$@" > "$HOME/verified"\\n' > "$CODEX_INSTALL_DIR/codex"
chmod +x "$CODEX_INSTALL_DIR/codex"
echo "installed without questions: $CODEX_NON_INTERACTIVE"`

test("a vendor's script that is the expected one installs the tool, which is then tried out", async () => {
  const { url, sha256, env } = await serveInstallScript(codexScript)
  const { installBootstrapTool, home, logFolder } = installing({
    env: { ...env, TARQUEN_CODEX_INSTALL_URL: url, TARQUEN_CODEX_INSTALL_SHA256: sha256 },
  })
  const result = await installBootstrapTool('codex')
  expect(result).toMatchObject({ ok: true, tool: 'codex', label: 'Codex' })
  expect(result.output).toContain('installed without questions: 1')
  expect(readFileSync(join(home, 'verified'), 'utf8')).toBe('app-server --help\n')
  const log = readFileSync(result.logPath!, 'utf8')
  expect(log).toMatch(/^# Codex bootstrap\n# Started .+\n# Install: .+\n# Install exit: 0\n/s)
  expect(log).toMatch(/\n# Verify: .+\n\n# Verify exit: 0\n# Finished .+\n$/)
  expect(readdirSync(logFolder)).toEqual([expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d-]+Z-codex\.log$/)])
  expect(readdirSync(home).filter(name => name.startsWith('tmp'))).toEqual([])
})

test.each([
  ['claude', 'a wrong digest', { SHA256: '0'.repeat(64) }, 'Claude installer exited 1.'],
  [
    'codex',
    'a wrong digest',
    { SHA256: '0'.repeat(64) },
    'Codex installation failed. See the setup log for details.',
  ],
  [
    'claude',
    'no digest',
    { SHA256: '' },
    "Nuvro can't install Claude by itself here. Copy the step and run it in a terminal.",
  ],
  [
    'codex',
    'no address',
    { URL: '' },
    "Nuvro can't install Codex by itself here. Copy the step and run it in a terminal.",
  ],
  [
    'codex',
    'an address without HTTPS',
    { URL: 'http://127.0.0.1:1/' },
    'The Codex download failed. Check your connection and try again.',
  ],
] as const)('the script for %s never runs with %s', async (tool, _, setting, error) => {
  const { url, sha256, env } = await serveInstallScript('touch "$HOME/ran"')
  const { URL, SHA256 } = { URL: url, SHA256: sha256, ...setting }
  const prefix = `TARQUEN_${tool.toUpperCase()}_INSTALL`
  const { installBootstrapTool, home } = installing({
    env: { ...env, [`${prefix}_URL`]: URL, [`${prefix}_SHA256`]: SHA256 },
  })
  expect(await installBootstrapTool(tool)).toMatchObject({ ok: false, error })
  expect(existsSync(join(home, 'ran'))).toBe(false)
  expect(readdirSync(home).filter(name => name.startsWith('tmp'))).toEqual([])
})

/** An installer of one's own, so that nothing has to be downloaded. */
const toolOf = (installer: Partial<Installer>): InstallerTable => ({
  claude: { label: 'Claude', command: 'true', verifyCommand: 'true', rollback: 'undo', ...installer },
})

test.each([
  ['fails', { command: 'echo broken >&2; exit 3' }, 'Claude installer exited 3.', 'broken\n'],
  [
    'does not work afterwards',
    { command: 'echo installed', verifyCommand: 'echo "not found"; false' },
    'Claude installed, but readiness check still failed.',
    'installed\n\nnot found\n',
  ],
])('an installation that %s says how to undo it', async (_, installer, error, output) => {
  const { installBootstrapTool } = installing({ installers: toolOf(installer) })
  expect(await installBootstrapTool('claude')).toMatchObject({ ok: false, error, output, rollback: 'undo' })
})

test('an installer that is stuck is ended with everything it started', async () => {
  const { installBootstrapTool, home } = installing({
    env: { TARQUEN_INSTALLER_STEP_TIMEOUT_MS: '500' },
    installers: toolOf({
      command: `sh -c 'trap "" TERM; echo $$ > "$HOME/pid"; while :; do sleep 0.1; done'`,
    }),
  })
  const error = 'Claude installer took too long and was stopped.'
  expect(await installBootstrapTool('claude')).toMatchObject({ ok: false, error })
  expect(() => process.kill(Number(readFileSync(join(home, 'pid'), 'utf8')), 0)).toThrow('ESRCH')
})

test('a tool whose prerequisite is missing, and one that nobody knows, start nothing', async () => {
  const installers = toolOf({ prerequisite: 'no-such-program', command: 'touch "$HOME/ran"' })
  const { installBootstrapTool, home, logFolder } = installing({ installers })
  expect(await installBootstrapTool('claude')).toMatchObject({
    ok: false,
    code: 'missing_prerequisite',
    prerequisite: 'no-such-program',
    error: expect.stringMatching(
      /^Claude needs no-such-program \(Node\.js\), which isn't installed on this Mac\./,
    ),
  })
  const unknown = { ok: false, error: 'Unknown setup tool.' }
  expect(await installBootstrapTool('constructor' as BootstrapTool)).toEqual(unknown)
  expect([join(home, 'ran'), logFolder].some(existsSync)).toBe(false)
})

test('two windows that ask for the same tool share one installation', async () => {
  const { installBootstrapTool, logFolder } = installing({ installers: toolOf({ command: 'sleep 0.1' }) })
  const [first, second] = await Promise.all([installBootstrapTool('claude'), installBootstrapTool('claude')])
  expect(first).toBe(second)
  expect(readdirSync(logFolder)).toHaveLength(1)
})

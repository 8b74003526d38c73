/** Makes the application open the links of a scheme of its own. */
import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getPath } from './paths'

/** Returns false if that fails, or if the system doesn't let a program register itself, as on macOS. */
export function setAsDefaultProtocolClient(scheme: string): boolean {
  const command = [process.execPath, ...process.execArgv, process.argv[1] ?? '']
  try {
    if (process.platform === 'linux') return registerOnLinux(scheme, command)
    if (process.platform === 'win32') return registerOnWindows(scheme, command)
  } catch {
    // The folder can't be written to. The links still open with the same program as before.
  }
  return false
}

function registerOnLinux(scheme: string, command: string[]): boolean {
  const folder = join(process.env.XDG_DATA_HOME || join(getPath('home'), '.local', 'share'), 'applications')
  const name = `${scheme}-links.desktop`
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${scheme}`,
    `Exec=${command.map(quoted).join(' ')} %u`,
    'NoDisplay=true',
    `MimeType=x-scheme-handler/${scheme};`,
    '',
  ].join('\n')
  if (textOf(join(folder, name)) === entry) return true
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, name), entry)
  run('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`])
  return true
}

function registerOnWindows(scheme: string, command: string[]): boolean {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  const line = [...command, '%1'].map(part => `"${part}"`).join(' ')
  run('reg', ['add', key, '/f', '/v', 'URL Protocol', '/d', ''])
  run('reg', ['add', `${key}\\shell\\open\\command`, '/f', '/ve', '/d', line])
  return true
}

/**
 * Quotes an argument for a desktop entry: first the command line's special characters are escaped, then those of the
 * file.
 */
const quoted = (part: string) =>
  `"${part
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

/** If the system lacks the program, its links stay as they are. */
function run(program: string, args: string[]) {
  spawn(program, args, { stdio: 'ignore' })
    .on('error', () => {})
    .unref()
}

/**
 * The Chromium-family browser on the person's machine. `TARQUEN_BROWSER_BIN` names one outright; otherwise the first
 * one found on PATH, then in the places where the systems install it.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
  'brave',
]

const MAC_APPS = ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser']

const WINDOWS_PROGRAMS = [
  'Google/Chrome/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
  'Chromium/Application/chrome.exe',
  'BraveSoftware/Brave-Browser/Application/brave.exe',
]

interface Machine {
  env: NodeJS.ProcessEnv
  platform: NodeJS.Platform
  canRun: (file: string) => boolean
}

/** The browser's program file, or nothing when the machine has none. */
export function findBrowser({
  env = process.env,
  platform = process.platform,
  canRun = isExecutable,
}: Partial<Machine> = {}): string | undefined {
  const named = env.TARQUEN_BROWSER_BIN?.trim()
  if (named) return named
  return places(env, platform).find(canRun)
}

function places(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string[] {
  if (platform === 'win32') {
    const roots = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter(
      root => root !== undefined,
    )
    return WINDOWS_PROGRAMS.flatMap(program => roots.map(root => join(root, program)))
  }
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const onPath = COMMANDS.flatMap(command => folders.map(folder => join(folder, command)))
  if (platform === 'darwin') {
    const roots = ['/Applications', join(env.HOME ?? '', 'Applications')]
    return [
      ...MAC_APPS.flatMap(app => roots.map(root => `${root}/${app}.app/Contents/MacOS/${app}`)),
      ...onPath,
    ]
  }
  return [...onPath, ...COMMANDS.map(command => `/snap/bin/${command}`), '/opt/google/chrome/chrome']
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

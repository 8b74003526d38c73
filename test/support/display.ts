/**
 * An invisible screen with a window manager, so that windows of a test show, take the focus and can be maximised
 * without disturbing anybody, also on a machine without a screen. On other systems than Linux, the person's own screen
 * serves.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { startBound } from './boundProcess'

export interface Display {
  /** What a program needs in its environment to show its windows there. */
  env: Record<string, string>
  close(): void
}

export async function openDisplay(size = '1920x1200'): Promise<Display> {
  if (process.platform !== 'linux') return { env: {}, close: () => {} }
  // Without `-noreset` it restarts whenever its last client leaves, and drops a connecting window manager.
  const options = ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp', '-noreset']
  // Nothing here draws with OpenGL, and loading its software is more than half of the screen's start.
  const screen = startBound('Xvfb', [...options, '-extension', 'GLX'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = await Promise.race([
    once(screen.stdio[3]!, 'data'),
    once(screen, 'exit').then(() =>
      Promise.reject(new Error('No screen for the windows: is Xvfb installed?')),
    ),
  ])
  const env = { DISPLAY: `:${String(number).trim()}` }
  const windowManager = startBound('openbox', [], { stdio: 'ignore', env: { ...process.env, ...env } })
  return {
    env,
    close() {
      windowManager.kill()
      screen.kill()
    },
  }
}

/** The titles of the windows that a person would see there. */
export function shownWindows({ env }: Display): string[] {
  const search = ['search', '--onlyvisible', '--name', '.+', 'getwindowname', '%@']
  const { stdout } = spawnSync('xdotool', search, { encoding: 'utf8', env: { ...process.env, ...env } })
  // A hosted window's title begins with a character that can't be seen.
  return stdout.replaceAll('\u2060', '').split('\n').filter(Boolean)
}

/** Presses a key, such as "ctrl+w", in the focused window. Unlike with Playwright's keys, the browser gets it, too. */
export function pressKey({ env }: Pick<Display, 'env'>, key: string): void {
  spawnSync('xdotool', ['key', key], { env: { ...process.env, ...env } })
}

/** Clicks into the focused window. Unlike Playwright's clicks, this moves the keyboard focus. */
export function clickMouse({ env }: Pick<Display, 'env'>, x: number, y: number): void {
  const steps = `getactivewindow mousemove --window %1 ${Math.round(x)} ${Math.round(y)} click 1`
  spawnSync('xdotool', steps.split(' '), { env: { ...process.env, ...env } })
}

/** Minimises the window that has the focus. */
export function minimiseWindow({ env }: Pick<Display, 'env'>): void {
  spawnSync('xdotool', ['getactivewindow', 'windowminimize', '--sync'], { env: { ...process.env, ...env } })
}

/** Turns the mouse's wheel by one notch in the window that has the focus, while a key such as "ctrl" is held. */
export function turnWheel({ env }: Pick<Display, 'env'>, key: string): void {
  const steps = `getactivewindow mousemove --window %1 300 300 keydown ${key} click 4 keyup ${key}`
  spawnSync('xdotool', steps.split(' '), { env: { ...process.env, ...env } })
}

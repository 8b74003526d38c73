/**
 * Opens things in the person's other programs: links in their browser, files in the program for them, folders in the
 * file manager. What is opened is passed as an argument of its own or in the environment, never as part of a command
 * line.
 */
import { spawn } from 'node:child_process'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Command, macOpen, macScript, outputOf, powerShell } from './command'
import { macLinkOpener } from './macLinks'

interface Desktop {
  /** `id` is an application's bundle id, on a Mac only. */
  openLink(url: string, id?: string): Command | Promise<Command>
  openPath(path: string): Command
  /** Commands that show a file in its folder. The second one is tried if the first one fails. */
  reveal(path: string): Command[]
  trash(path: string): Command
  beep: Command
}

const mac: Desktop = {
  openLink: macLinkOpener,
  openPath: path => macOpen(path),
  reveal: path => [macOpen('-R', path)],
  trash: path =>
    macScript(
      `function run([path]) {
        const error = $()
        const url = $.NSURL.fileURLWithPath(path)
        if (!$.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(url, null, error))
          throw new Error(error.localizedDescription.js)
      }`,
      path,
    ),
  beep: { program: 'osascript', args: ['-e', 'beep'] },
}

const linux: Desktop = {
  openLink: url => ({ program: 'xdg-open', args: [url] }),
  openPath: path => ({ program: 'xdg-open', args: [path] }),
  reveal: path => [
    {
      program: 'dbus-send',
      args: [
        '--session',
        '--print-reply',
        '--dest=org.freedesktop.FileManager1',
        '/org/freedesktop/FileManager1',
        'org.freedesktop.FileManager1.ShowItems',
        // A comma would begin the list's next item.
        `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
        'string:',
      ],
    },
    { program: 'xdg-open', args: [dirname(path)] },
  ],
  trash: path => ({ program: 'gio', args: ['trash', path] }),
  beep: { program: 'canberra-gtk-play', args: ['--id', 'bell'] },
}

const windows: Desktop = {
  openLink: url => powerShell('Start-Process -FilePath $env:INPUT', url),
  openPath: path => powerShell('Invoke-Item -LiteralPath $env:INPUT', path),
  reveal: path => [
    powerShell(`Start-Process explorer.exe -ArgumentList ('/select,"' + $env:INPUT + '"')`, path),
  ],
  trash: path =>
    powerShell(
      `Add-Type -AssemblyName Microsoft.VisualBasic
      $delete = if (Test-Path -LiteralPath $env:INPUT -PathType Container) { 'DeleteDirectory' } else { 'DeleteFile' }
      [Microsoft.VisualBasic.FileIO.FileSystem]::$delete($env:INPUT, 'OnlyErrorDialogs', 'SendToRecycleBin')`,
      path,
    ),
  beep: powerShell('[System.Media.SystemSounds]::Beep.Play(); Start-Sleep 1'),
}

const desktop = { darwin: mac, win32: windows }[process.platform as string] ?? linux

export const shell = {
  /**
   * Opens a link with the person's own program for it, or on a Mac with the application of the given bundle id. Fails
   * if there is none.
   */
  async openExternal(url: string, { macApplication }: { macApplication?: string } = {}): Promise<void> {
    await run(await desktop.openLink(new URL(url).href, macApplication))
  },

  /** Opens a file or folder as a double click would. Returns the error message, or an empty text. */
  async openPath(path: string): Promise<string> {
    try {
      await run(desktop.openPath(resolve(path)))
      return ''
    } catch (error) {
      return (error as Error).message
    }
  },

  showItemInFolder(fullPath: string): void {
    const [first, second] = desktop.reveal(resolve(fullPath))
    run(first!)
      .catch(() => second && run(second))
      .catch(unanswered)
  },

  /** Moves a file or folder to the system's trash. If that isn't possible, it fails and deletes nothing. */
  async trashItem(path: string): Promise<void> {
    // An empty path would mean the working folder.
    if (!path) throw new TypeError('No file was named.')
    await outputOf(desktop.trash(resolve(path)))
  },

  beep(): void {
    run(desktop.beep).catch(unanswered)
  },
}

// Ignored errors: the machine may have no file manager or no sound.
const unanswered = () => {}

/**
 * After this long, the thing counts as opened. Some openers run as long as the program that they started, but they
 * report an error before that.
 */
const OPENED_AFTER_MS = 3000

function run({ program, args, env }: Command): Promise<void> {
  return new Promise((opened, failed) => {
    // The process is detached, so that what the person opened doesn't end with the application.
    const child = spawn(program, args, {
      env: { ...process.env, ...env },
      stdio: 'ignore',
      detached: process.platform !== 'win32',
      windowsHide: true,
    })
    child.unref()
    const timer = setTimeout(opened, OPENED_AFTER_MS)
    child.on('error', error => {
      clearTimeout(timer)
      failed(error)
    })
    child.on('exit', code => {
      clearTimeout(timer)
      if (code === 0) opened()
      else failed(new Error(`${program} could not open it (${code}).`))
    })
  })
}

/**
 * Hands things over to the person's other programs: links to their browser, files to whatever opens them, folders to
 * the file manager. What is opened travels as an argument of its own or in the environment, never in a command line.
 */
import { spawn } from 'node:child_process'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Command, macScript, outputOf, powerShell } from './command'
import { macLinkOpener } from './macLinks'

interface Desktop {
  /** `id` names an application, where the system has such names. */
  openLink(url: string, id?: string): Command | Promise<Command>
  openPath(path: string): Command
  /** The second way is tried when the first one fails. */
  reveal(path: string): Command[]
  trash(path: string): Command
  beep: Command
}

const mac: Desktop = {
  openLink: macLinkOpener,
  openPath: path => ({ program: 'open', args: [path] }),
  reveal: path => [{ program: 'open', args: ['-R', path] }],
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
        // A comma would begin the next item of the list.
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
   * Opens a link with the person's own program for it, or on a Mac with the one of that bundle id. Fails when there is
   * none.
   */
  async openExternal(url: string, { macApplication }: { macApplication?: string } = {}): Promise<void> {
    await run(await desktop.openLink(new URL(url).href, macApplication))
  },

  /** Opens a file or folder as a double click would. Answers what went wrong, or nothing. */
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

  /** Moves a file or folder to the system's trash. Where that can't be done it fails, and nothing is deleted. */
  async trashItem(path: string): Promise<void> {
    // The empty path would mean the working folder.
    if (!path) throw new TypeError('No file was named.')
    await outputOf(desktop.trash(resolve(path)))
  },

  beep(): void {
    run(desktop.beep).catch(unanswered)
  },
}

// Nobody waits to hear that the machine has no file manager or no sound.
const unanswered = () => {}

/** Some openers stay for as long as what they opened; by then they have told what they couldn't open. */
const OPENED_AFTER_MS = 3000

function run({ program, args, env }: Command): Promise<void> {
  return new Promise((opened, failed) => {
    // On its own, so that what the person opened doesn't end with the application.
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

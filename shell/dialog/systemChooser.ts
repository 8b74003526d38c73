/** The system's own file choosers. Each is a program that comes with the system. */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { type Command, powerShell } from '../command'
import type { FileQuestion } from './fileQuestion'

type Chooser = (question: FileQuestion) => Command

/** Returns the chosen paths, an empty list if the person cancelled, or undefined if the system has no chooser. */
export async function askSystem(question: FileQuestion): Promise<string[] | undefined> {
  for (const chooser of choosers()) {
    const chosen = await run(chooser(question))
    if (chosen) return chosen
  }
}

function choosers(): Chooser[] {
  if (process.platform === 'darwin') return [mac]
  if (process.platform === 'win32') return [windows]
  return process.env.XDG_CURRENT_DESKTOP?.includes('KDE') ? [kde, gnome] : [gnome, kde]
}

/** Every chooser prints one path per line. */
function run({ program, args, env }: Command): Promise<string[] | undefined> {
  return new Promise(resolve => {
    const child = execFile(program, args, { env: { ...process.env, ...env } }, (error, output) => {
      process.off('exit', leaveTogether)
      // On Linux, choosers exit with 1 if the person cancelled.
      if (error?.code === 1 && process.platform === 'linux') resolve([])
      else resolve(error ? undefined : output.split(/\r?\n/).filter(Boolean))
    })
    const leaveTogether = () => child.kill()
    process.on('exit', leaveTogether)
  })
}

const gnome: Chooser = ({ choose, several, title, folder, name, filters }) => ({
  program: 'zenity',
  args: [
    '--file-selection',
    `--title=${title}`,
    `--filename=${join(folder, name || '/')}`,
    '--separator=\n',
    ...(several ? ['--multiple'] : []),
    ...(choose === 'folder' ? ['--directory'] : []),
    ...(choose === 'new file' ? ['--save', '--confirm-overwrite'] : []),
    ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions).join(' ')}`),
  ],
})

const kde: Chooser = ({ choose, several, title, folder, name, filters }) => ({
  program: 'kdialog',
  args: [
    `--title=${title}`,
    ...(several ? ['--multiple', '--separate-output'] : []),
    { file: '--getopenfilename', folder: '--getexistingdirectory', 'new file': '--getsavefilename' }[choose],
    join(folder, name),
    ...(choose === 'folder'
      ? []
      : [filters.map(({ name, extensions }) => `${name} (${patterns(extensions).join(' ')})`).join('\n')]),
  ],
})

const patterns = (extensions: string[]): string[] =>
  extensions.map(extension => (extension === '*' ? '*' : `*.${extension}`))

const mac: Chooser = question => ({
  program: 'osascript',
  args: [
    '-l',
    'JavaScript',
    '-e',
    `function run([question]) {
      const { choose, several, title, message, folder, name, filters } = JSON.parse(question)
      const app = Application.currentApplication()
      app.includeStandardAdditions = true
      app.activate()
      const options = { withPrompt: message || title, defaultLocation: Path(folder) }
      const extensions = filters.flatMap(filter => filter.extensions)
      // The commands for a new file and a folder know no types.
      const hasTypes = choose === 'file' && extensions.length > 0 && !extensions.includes('*')
      if (hasTypes) options.ofType = extensions
      try {
        if (choose === 'new file') return String(app.chooseFileName(name ? { ...options, defaultName: name } : options))
        options.multipleSelectionsAllowed = several
        const chosen = choose === 'folder' ? app.chooseFolder(options) : app.chooseFile(options)
        return [].concat(chosen).map(String).join('\\n')
      } catch (error) {
        if (error.errorNumber !== -128) throw error // Not because the person gave up.
        return ''
      }
    }`,
    JSON.stringify(question),
  ],
})

const windows: Chooser = question =>
  powerShell(
    `Add-Type -AssemblyName System.Windows.Forms
    [Console]::OutputEncoding = [Text.Encoding]::UTF8
    $question = $env:INPUT | ConvertFrom-Json
    $inFront = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
    if ($question.choose -eq 'folder') {
      $dialog = New-Object System.Windows.Forms.FolderBrowserDialog -Property @{
        Description = $question.title; SelectedPath = $question.folder; ShowNewFolderButton = $question.mayCreateFolder
      }
      if ($dialog.ShowDialog($inFront) -eq 'OK') { $dialog.SelectedPath }
    } else {
      $kind = if ($question.choose -eq 'file') { 'OpenFileDialog' } else { 'SaveFileDialog' }
      $dialog = New-Object "System.Windows.Forms.$kind" -Property @{
        Title = $question.title; InitialDirectory = $question.folder; FileName = $question.name; Filter = $question.filter
      }
      if ($question.several) { $dialog.Multiselect = $true }
      if ($dialog.ShowDialog($inFront) -eq 'OK') { $dialog.FileNames }
    }`,
    JSON.stringify({
      ...question,
      filter: question.filters
        .map(({ name, extensions }) => `${name}|${patterns(extensions).join(';')}`)
        .join('|'),
    }),
  )

import { readFile, readlink } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Machine } from '../../../base/machine'
import { runBufferedCommand } from '../../../base/process/runBufferedCommand'
import type { PingAnswer } from './askServer'
import type { BoardFiles } from './boardFiles'

const PYTHON = /^[Pp]ython(?:3(?:\.\d+)?)?$/

interface Expected {
  port: number
  files: BoardFiles
  /** The script of the standalone Whiteboard application. */
  standalonePath: string
  machine: Machine
}

/** A ping proves nothing. The system must confirm that the listener is this user's Python, running a known script. */
export async function verifyBorrowedServer(answer: PingAnswer, expected: Expected): Promise<void> {
  if (!(await isKnownServer(answer, expected).catch(() => false)))
    throw new Error('Close the other Whiteboard service and reopen Whiteboard in Nuvro.')
}

async function isKnownServer(
  { pid, version }: PingAnswer,
  { port, files, standalonePath, machine }: Expected,
) {
  if (version !== files.version || !(await isOwnListener(pid, port, machine))) return false
  const [command, { executable, startedAs }] = await Promise.all([
    askProcessList(pid, 'command', machine),
    programOf(pid, machine),
  ])
  const script = [files.serverPath, standalonePath, files.wrapperPath].find(path =>
    [`${startedAs} ${path}`, `${startedAs} ${path} serve`].includes(command),
  )
  if (!script || !PYTHON.test(basename(executable))) return false
  return script !== standalonePath || files.script.equals(await readFile(standalonePath))
}

async function isOwnListener(pid: number, port: number, { platform, program }: Machine): Promise<boolean> {
  if (!process.getuid) return false
  const { stdout } = await runBufferedCommand(
    program(platform === 'darwin' ? '/usr/sbin/lsof' : 'lsof'),
    ['-nP', '-a', '-p', String(pid), `-iTCP:${port}`, '-sTCP:LISTEN', '-Fpun'],
    { timeoutMs: 2500 },
  )
  const lines = stdout.split('\n')
  return [`p${pid}`, `u${process.getuid()}`, `n127.0.0.1:${port}`].every(line => lines.includes(line))
}

async function programOf(pid: number, machine: Machine) {
  if (machine.platform !== 'linux') {
    const executable = await askProcessList(pid, 'comm', machine)
    return { executable, startedAs: executable }
  }
  // On Linux, `ps` shows only the program's name, and the command line may begin with a link to it.
  const [startedAs] = (await readFile(`/proc/${pid}/cmdline`, 'utf8')).split('\0')
  return { executable: await readlink(`/proc/${pid}/exe`), startedAs }
}

async function askProcessList(pid: number, column: string, { program }: Machine): Promise<string> {
  const args = ['-ww', '-p', String(pid), '-o', `${column}=`]
  return (await runBufferedCommand(program('/bin/ps'), args, { timeoutMs: 2000 })).stdout.trim()
}

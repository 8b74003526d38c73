/** The person's own cloud computer and those of businesses: their state, their terminal and their files. */
import { isUtf8 } from 'node:buffer'
import { execFile } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathIsUnder } from '../../../../src/lib/base/files/pathIsUnder'
import { json, type Reply, refuse } from '../answers'
import type { FakeComputer } from '../cloudComputers'
import type { Answer, RoutedCall, Routes } from '../routing'

const personal = ({ computers, person }: RoutedCall) => computers.ofPerson(person.id)
const business = ({ computers, params }: RoutedCall) => computers.ofBusiness(params.id)

const notFound = refuse(404, 'Not found')
const asleep = refuse(409, 'The computer is not running')
const outside = refuse(400, 'Path is outside the workspace')

export const routes: Routes = {
  'GET /api/ai-computer/user/status': call => {
    const { status } = personal(call)
    return status === 'missing' ? notFound : { enabled: true, status, agent_id: 'agent-1' }
  },
  'POST /api/ai-computer/user/enable': call => {
    if (personal(call).status === 'missing') personal(call).status = 'stopped'
    return { enabled: true, status: personal(call).status }
  },
  'POST /api/ai-computer/user/wake': call => wake(personal(call), 'running'),
  ...workspaceRoutes('/api/ai-computer', personal),

  'GET /api/business/:id/ai-computer/status': call => {
    const { status } = business(call)
    return { status: status === 'missing' ? 'not_provisioned' : status }
  },
  'POST /api/business/:id/ai-computer/wake': call => wake(business(call), 'awake'),
  ...workspaceRoutes('/api/business/:id/workspaces/:workspace', business),
}

/** `status` differs between the two kinds of computer. */
function wake(computer: FakeComputer, status: string): Answer {
  if (computer.status === 'missing') return notFound
  computer.status = 'running'
  return { status }
}

function workspaceRoutes(base: string, computerOf: (call: RoutedCall) => FakeComputer): Routes {
  const running = (work: (folder: string, call: RoutedCall) => Answer) => (call: RoutedCall) => {
    const { folder, status } = computerOf(call)
    return status === 'running' ? work(folder, call) : asleep
  }
  const at = (folder: string, path: unknown, work: (file: string) => Answer) => {
    const file = join(folder, String(path ?? ''))
    return pathIsUnder(file, folder) ? work(file) : outside
  }
  return {
    [`POST ${base}/terminal`]: running(runCommand),
    [`PUT ${base}/file`]: running((folder, { body }) => at(folder, body.path, file => write(file, body))),
    [`GET ${base}/file`]: call => at(computerOf(call).folder, call.query.get('path'), read),
    [`GET ${base}/files`]: call => at(computerOf(call).folder, call.query.get('path'), list),
  }
}

function runCommand(folder: string, { body }: RoutedCall): Reply {
  return response => {
    const options = {
      cwd: folder,
      // The system's programs first: a version manager's `python3` takes ten times as long to start.
      env: { PATH: `/usr/bin:/bin:${process.env.PATH}`, HOME: folder, LANG: 'C.UTF-8' },
      timeout: Number(body.timeout ?? 30) * 1000,
      maxBuffer: 2 ** 24,
    }
    execFile('/bin/bash', ['-c', String(body.command)], options, (failure, stdout, stderr) => {
      const code = failure ? failure.code : 0
      const exit_code = typeof code === 'number' ? code : 124
      json({ stdout, stderr, exit_code, timed_out: failure?.killed ?? false })(response)
    })
  }
}

function write(file: string, { path, content, content_b64 }: RoutedCall['body']): Answer {
  const bytes = typeof content_b64 === 'string' ? Buffer.from(content_b64, 'base64') : content
  if (typeof bytes !== 'string' && !Buffer.isBuffer(bytes)) return refuse(422, 'Content is required')
  try {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, bytes)
    return { path }
  } catch {
    return refuse(500, 'Could not write the file')
  }
}

function read(file: string): Answer {
  if (!statSync(file, { throwIfNoEntry: false })?.isFile()) return notFound
  const bytes = readFileSync(file)
  return isUtf8(bytes) ? { content: bytes.toString() } : { content_b64: bytes.toString('base64') }
}

function list(folder: string): Answer {
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return notFound
  const entries = readdirSync(folder, { withFileTypes: true })
  return { files: entries.map(entry => ({ name: entry.name, is_dir: entry.isDirectory() })) }
}

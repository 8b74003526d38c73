/** Lays the stand-ins for `uv` and the helper program into a folder, and starts the host of the model and of `uv`. */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { shellQuote } from '../../../src/lib/base/text/shellQuote'
import type { ModelMessage } from '../../../src/lib/homePlayer/helper/protocol'

type Step = '--version' | 'python' | 'venv' | 'pip' | 'download' | 'probe' | 'serve' | 'chat'
type Kind =
  | 'prime'
  | 'private'
  | 'intent'
  | 'plan'
  | 'body'
  | 'reason'
  | 'verify'
  | 'card'
  | 'musing'
  | 'draft'
  | 'answer'

export interface Reply {
  /** By default an `answer`. */
  kind?: Kind
  /** Only when the last message holds this text. */
  when?: string
  /** `{now}` becomes the time at which it is said. */
  text?: string
  finish?: 'length'
  /** After its text, until it is cancelled. */
  hangs?: true
  /** After the text. */
  dies?: true
}

export interface Behaviour
  extends Partial<Record<Step, 'hangs' | 'ignores TERM' | 'dies' | 'says nothing' | 'blames the model'>> {
  uvVersion?: string
  /** The first that fits. */
  replies?: Reply[]
  /** Between two words; the setup's steps take a multiple. */
  paceMs?: number
}

export async function startHomeStandIns(folder: string) {
  const source = (name: string) => new URL(name, import.meta.url)
  const uvFolder = join(folder, 'uv-aarch64-apple-darwin')
  const scriptPath = join(folder, 'home_player.mjs')
  const lockPath = join(folder, 'requirements.lock')
  // Unchanged files keep their times, and with them the proof of the last start.
  function lay(path: string, content: string): void {
    if (!existsSync(path) || readFileSync(path, 'utf8') !== content)
      writeFileSync(path, content, { mode: 0o755 })
  }
  const behave = (behaviour: Behaviour) => lay(join(folder, 'behaviour.json'), JSON.stringify(behaviour))
  mkdirSync(uvFolder, { recursive: true })
  lay(
    join(uvFolder, 'uv'),
    `#!/bin/sh\nexec ${[process.execPath, fileURLToPath(source('uv.js')), folder].map(shellQuote).join(' ')} "$@"\n`,
  )
  lay(scriptPath, `import ${JSON.stringify(source('helper.js').href)}\n`)
  lay(lockPath, 'model-runtime==1.0\n')
  behave({})

  const archive = execFileSync('tar', ['-czf', '-', '-C', folder, 'uv-aarch64-apple-darwin'])
  const downloads: string[] = []
  const host = createServer(({ url = '' }, response) => {
    downloads.push(url)
    if (url === '/uv.tar.gz') response.end(archive)
    else response.writeHead(url.includes('/resolve/') ? 200 : 404).end('{}')
  })
  await new Promise<void>(listening => host.listen(0, '127.0.0.1', listening))
  const url = `http://127.0.0.1:${(host.address() as AddressInfo).port}`

  const noted = <Row>(file: string): Row[] =>
    (existsSync(join(folder, file)) ? readFileSync(join(folder, file), 'utf8') : '')
      .split('\n')
      .slice(0, -1)
      .map(line => JSON.parse(line))

  return {
    scriptPath,
    lockPath,
    behave,
    /** The paths that the host was asked for. */
    downloads,
    close: () => void host.close(),
    env: {
      PATH: uvFolder + delimiter + process.env.PATH,
      HF_ENDPOINT: url,
      HF_HUB_CACHE: join(folder, 'hub'),
      TARQUEN_HOME_PLAYER_SCRIPT: scriptPath,
      TARQUEN_HOME_MODEL_REVISION: '5'.repeat(40),
      TARQUEN_UV_URL: `${url}/uv.tar.gz`,
      TARQUEN_UV_SHA256: createHash('sha256').update(archive).digest('hex'),
    },
    /** The programs that were started, the oldest first. */
    calls: (step?: Step) =>
      noted<{ step: Step; args: string[]; pid: number; offline: boolean }>('calls.jsonl').filter(
        call => !step || call.step === step,
      ),
    /** What the model was asked. */
    requests: (kind: Kind) =>
      noted<{ kind: Kind; messages: ModelMessage[] }>('requests.jsonl').filter(
        request => request.kind === kind,
      ),
  }
}

/** For a computer that may be no Mac, and isn't pretended to be one in other areas. It opens nothing. */
export function pretendMacForHome(folder: string) {
  const programs = { sysctl: 'echo Apple M2 Pro', open: 'exit 0' }
  for (const [name, line] of Object.entries(programs))
    writeFileSync(join(folder, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 })
  const description = { platform: 'darwin', arch: 'arm64', programs: Object.keys(programs) }
  writeFileSync(join(folder, 'machine.json'), JSON.stringify(description))
  return { TARQUEN_FAKE_HOME_MACHINE: folder }
}

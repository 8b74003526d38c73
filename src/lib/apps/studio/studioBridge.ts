/**
 * Passes one request at a time to the Studio script, which controls Ableton through the person's own music tools.
 * Script and tools are external programs: the script's answer is returned unchanged.
 */
import { execFile } from 'node:child_process'
import { access, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { StudioResult } from '../../../types'
import { refuse } from '../../base/answers'
import { recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'

export interface StudioBridgeNeeds {
  home: string
  env: NodeJS.ProcessEnv
  stateFolder: string
  /** The folder of `studioLive.py`. */
  script: string
  timeoutMs?: number
}

/** Never rejects. */
export type Studio = (request: unknown) => Promise<StudioResult>

const OPS = [
  ...['inspect', 'load', 'variation', 'audition', 'keep', 'discard'],
  ...['sendDrawing', 'instruments', 'sendInstrument', 'playInstrument', 'stopInstrument'],
]
const TOOL_FILES = ['abl.py', 'quick_edit.py', 'studio_lock.py', 'sound_bank.py']

const NOT_INSTALLED =
  'Your local music tools are not installed. Studio needs the music workspace, AbletonOSC, and its Python environment on this Mac.'
const NOT_FINISHED =
  'Studio could not finish. Check Ableton before retrying; a copied track or clip may remain.'
const UNREADABLE = 'Studio returned an unreadable result. Check Ableton before retrying.'

export function createStudioBridge({
  home,
  env,
  stateFolder,
  script,
  timeoutMs = 60_000,
}: StudioBridgeNeeds): Studio {
  const tools = env.NUVRO_STUDIO_TOOLS || join(home, 'Music/Nuvro/Tools')
  const python = env.NUVRO_STUDIO_PYTHON || join(home, '.venvs/ableton/bin/python')
  let isBusy = false

  const isInstalled = () =>
    Promise.all([python, ...TOOL_FILES.map(name => join(tools, name))].map(file => access(file))).then(
      () => true,
      () => false,
    )

  async function run(request: unknown): Promise<StudioResult> {
    const args = [
      '-B',
      '-c',
      await readFile(script, 'utf8'),
      tools,
      stateFolder,
      join(home, 'Music/Nuvro/Drawings'),
    ]
    const limits = { timeout: timeoutMs, killSignal: 'SIGKILL', maxBuffer: 2 * 1024 * 1024 } as const
    return new Promise(resolve => {
      const options = { ...limits, env: { ...env, PYTHONDONTWRITEBYTECODE: '1' } }
      const { stdin } = execFile(python, args, options, (failure, stdout) => {
        if (failure) return resolve(refuse(NOT_FINISHED))
        const answer = jsonOf(stdout)
        resolve(isRecord(answer) ? (answer as StudioResult) : refuse(UNREADABLE))
      })
      // If the script doesn't read its request, its exit is handled above.
      stdin?.on('error', () => {}).end(JSON.stringify(request))
    })
  }

  return async request => {
    if (!OPS.includes(textOf(recordOf(request).op))) return refuse('Unknown Studio action.')
    if (isBusy) return refuse('Studio is finishing your last action. Try again in a moment.')
    isBusy = true
    try {
      return (await isInstalled()) ? await run(request) : refuse(NOT_INSTALLED)
    } catch {
      return refuse('Studio could not start. Check the local music tools.')
    } finally {
      isBusy = false
    }
  }
}

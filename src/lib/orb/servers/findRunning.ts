/** Finds an orb that the person already runs for a project, through the keys that the tool has saved. */
import { readFile, realpath, stat } from 'node:fs/promises'
import { get } from 'node:http'
import { basename, dirname, join, sep } from 'node:path'
import { recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { Machine } from '../../base/machine'
import { ownPorts } from '../../base/process/ownPorts'
import { isOrbKey } from './orbLink'

export interface SavedKey {
  root: string
  token: string
}

/** The ports that the tool tries by default. */
export const TOOL_PORTS = Array.from({ length: 10 }, (_, step) => 7777 + step)

const PROJECT_MARKERS = ['.git', 'nuvro', '.nuvro']
const ANSWER_MS = 800
const LONGEST_ANSWER = 256 * 1024

export async function findRunning(
  project: string,
  linksFile: string,
  ports: readonly number[],
  machine: Machine,
) {
  const saved = await savedKeyFor(project, linksFile)
  const port = saved && (await answeringPort(ports, saved, machine))
  return port ? { port, saved } : null
}

/** The first port that accepts the key. Only the person's own processes ever get it. */
export async function answeringPort(ports: readonly number[], saved: SavedKey, machine: Machine) {
  const own = await ownPorts(machine)
  const answers = await Promise.all(ports.map(port => own.has(port) && orbAnswers(port, saved)))
  return ports[answers.indexOf(true)]
}

/** The key of the project, or of a folder above it. A nested project never uses its parent's orb. */
export async function savedKeyFor(project: string, linksFile: string): Promise<SavedKey | null> {
  const [links, real] = await Promise.all([readFile(linksFile, 'utf8'), realpath(project)]).catch(() => [])
  if (!links || !real) return null
  const [saved] = Object.entries(recordOf(jsonOf(links)))
    .flatMap(([root, link]) => {
      const { token } = recordOf(link)
      return isOrbKey(token) && `${real}${sep}`.startsWith(`${root}${sep}`) ? { root, token } : []
    })
    .sort((one, other) => other.root.length - one.root.length)
  if (!saved) return null
  for (let folder = real; folder !== saved.root; folder = dirname(folder))
    if (folder === dirname(folder) || (await isProjectRoot(folder))) return null
  return saved
}

function orbAnswers(port: number, { root, token }: SavedKey): Promise<boolean> {
  return new Promise(resolve => {
    const headers = { 'x-gm-token': token }
    const signal = AbortSignal.timeout(ANSWER_MS)
    get({ host: '127.0.0.1', port, path: '/state', headers, signal, agent: false }, response => {
      let body = ''
      response.setEncoding('utf8').on('data', piece => {
        if (body.length < LONGEST_ANSWER) body += piece
      })
      response.on('close', () =>
        resolve(response.statusCode === 200 && recordOf(jsonOf(body)).workspace_name === basename(root)),
      )
    }).on('error', () => resolve(false))
  })
}

async function isProjectRoot(folder: string): Promise<boolean> {
  const found = await Promise.allSettled(PROJECT_MARKERS.map(marker => stat(join(folder, marker))))
  return found.some(({ status }) => status === 'fulfilled')
}

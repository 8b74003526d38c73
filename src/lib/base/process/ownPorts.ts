import { readTextOrEmpty } from '../files/fileProbes'
import type { Machine } from '../machine'
import { runBufferedCommand } from './runBufferedCommand'

const LISTENING = '0A'

/**
 * The ports on which only this person's processes take connections. Whatever else answers on this computer may be
 * another user's, or a container's, and mustn't be sent a key. Empty where the system won't tell.
 */
export async function ownPorts({ platform, program }: Machine): Promise<Set<number>> {
  const user = process.getuid?.()
  if (user === undefined) return new Set()
  if (platform === 'linux') {
    const tables = await Promise.all(['tcp', 'tcp6'].map(name => readTextOrEmpty(`/proc/net/${name}`)))
    return portsInTable(tables.join('\n'), user)
  }
  // lsof lists no other user's processes, and none of them can share a port with ours.
  const args = ['-nP', '-a', '-u', `${user}`, '-iTCP', '-sTCP:LISTEN', '-Fn']
  const { stdout } = await runBufferedCommand(program('/usr/sbin/lsof'), args, { maxBytes: 256 * 1024 })
  return new Set(Array.from(stdout.matchAll(/^n.*:(\d+)$/gm), ([, port]) => Number(port)))
}

/** A row is: number, local address, remote address, state, three counts, user. Addresses are hexadecimal. */
export function portsInTable(table: string, user: number): Set<number> {
  const listeners = table.split('\n').flatMap(row => {
    const [, local = '', , state, , , , owner] = row.trim().split(/\s+/)
    return state === LISTENING
      ? { port: Number.parseInt(local.split(':')[1]!, 16), owner: Number(owner) }
      : []
  })
  const foreign = new Set(listeners.flatMap(({ port, owner }) => (owner === user ? [] : port)))
  return new Set(listeners.flatMap(({ port }) => (foreign.has(port) ? [] : port)))
}

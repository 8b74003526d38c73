import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** Runs a program in this one's place: with its streams, and with the stop signals that it gets. Fails when it doesn't start. */
export async function passThrough([command, ...args]: string[], env = process.env) {
  const child = spawn(command!, args, { env, stdio: 'inherit' })
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, () => child.kill(signal))
  const [status, signal] = await once(child, 'exit')
  return { status: status as number | null, signal: signal as NodeJS.Signals | null }
}

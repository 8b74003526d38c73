import { readFileSync } from 'node:fs'

/** Returns the processor time that a process has used since its start, in steps of 10 ms. */
export function processorMs(pid: number): number {
  const [user, system] = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ').slice(11, 13)
  return (Number(user) + Number(system)) * 10
}

/**
 * One setup at a time for this user, across processes. Each process writes its own file and then checks the others', so
 * two may both back off. No process removes another's file, which might be a live lock.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { ifMissing } from '../../base/errors'
import { recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { isPidAlive } from '../../base/process/processIdentity'

const CANDIDATE = /^(setup\.lock|setup-owner-.*\.json)$/

/** Returns the function that releases the lock, or null while another process holds it. */
export async function takeSetupLock(runtimeDir: string): Promise<(() => Promise<void>) | null> {
  const ownName = `setup-owner-${process.pid}-${randomUUID()}.json`
  const own = join(runtimeDir, ownName)
  const release = () => rm(own, { force: true })
  await mkdir(runtimeDir, { recursive: true })
  await writeFile(`${own}.tmp`, JSON.stringify({ pid: process.pid }), { flag: 'wx' })
  await rename(`${own}.tmp`, own)

  let isFree = false
  try {
    const others = (await readdir(runtimeDir)).filter(name => CANDIDATE.test(name) && name !== ownName)
    const held = await Promise.all(others.map(name => holds(join(runtimeDir, name)).catch(ifMissing)))
    isFree = !held.includes(true)
    return isFree ? release : null
  } finally {
    if (!isFree) await release()
  }
}

async function holds(candidate: string): Promise<boolean> {
  // After a restart, another process may have this id.
  if ((await stat(candidate)).mtimeMs < Date.now() - uptime() * 1000) return false
  const { pid } = recordOf(jsonOf(await readFile(candidate, 'utf8')))
  return !Number.isInteger(pid) || Number(pid) < 1 || isPidAlive(pid)
}

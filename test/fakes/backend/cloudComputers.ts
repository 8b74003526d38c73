/** The stand-in's cloud computers. Each is a folder of this machine, in which commands really run. */
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface FakeComputer {
  /** The root of its workspace. */
  folder: string
  /** A test may set it. Only running computers take commands and writes; a `missing` one has yet to be created. */
  status: 'running' | 'stopped' | 'missing'
}

export type FakeComputers = ReturnType<typeof createFakeComputers>

/** They lie in `keptIn`; without it in a temporary folder, which goes with the backend. */
export function createFakeComputers(keptIn?: string) {
  const computers = new Map<string, FakeComputer>()
  let temporary: string | undefined

  function computer(name: string): FakeComputer {
    const known = computers.get(name)
    if (known) return known
    if (!keptIn) temporary ??= realpathSync(mkdtempSync(join(tmpdir(), 'nuvro-computers-')))
    const made: FakeComputer = { folder: join(keptIn ?? temporary!, name), status: 'running' }
    mkdirSync(made.folder, { recursive: true })
    computers.set(name, made)
    return made
  }

  return {
    ofPerson: (personId = 'ann') => computer(`person-${personId}`),
    ofBusiness: (businessId = 'acme') => computer(`business-${businessId}`),
    close() {
      if (temporary) rmSync(temporary, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

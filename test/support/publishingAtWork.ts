import { existsSync, readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { publishingFeature } from '../../src/features/docs/publishing'
import type { MainConfig } from '../../src/lib/account/configuration'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createLinkFile } from '../../src/lib/docs/linkFile'
import { indexFiles } from '../../src/lib/files/indexFiles'
import { connectedClient } from '../fakes/backend/connectedClient'
import { documentStore } from './documentStore'
import { fakeBridge } from './fakeIpc'
import { sharedCopiesAtWork } from './sharedCopiesAtWork'
import { temporaryFolder } from './temporaryFolder'

/** The requests about published documents, for somebody who is signed in at the stand-in backend. */
export async function publishingAtWork() {
  const client = await connectedClient({
    googleSessionGuard: () => ({ request: (_url, _route, options, send) => send(options) }),
  })
  const { bridge, tarquen } = fakeBridge()
  const folder = temporaryFolder()
  const config = { backendUrl: client.url, authToken: client.token, agentId: 'agent-1' }
  const linksFile = join(folder, 'links.json')
  const store = documentStore()
  const { sharedCopies, kept } = sharedCopiesAtWork()
  const needs = {
    ...client,
    bridge,
    getConfigPayloadAsync: async () => config as MainConfig,
    links: createLinkFile(linksFile, createFileQueue().queueFileOperation),
    readDocument: (path: string) => readFile(path, 'utf8'),
    documentsAround: async () =>
      (await indexFiles(folder, false, { listWorkspaceFiles: async () => null })).files.map(
        ({ path }) => path,
      ),
    store,
    sharedCopies,
  }
  const { allNoted } = publishingFeature(needs)
  return {
    allNoted,
    needs,
    store,
    tarquen,
    backend: client.backend,
    config,
    folder,
    linksFile,
    kept,
    storedLinks: () => (existsSync(linksFile) ? JSON.parse(readFileSync(linksFile, 'utf8')) : {}),
  }
}

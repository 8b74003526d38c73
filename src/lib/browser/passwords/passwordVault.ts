/**
 * The passwords that the person imported. Each site is sealed by itself with the keychain's key and filed under a
 * digest of its origin, so using one opens no other. Nothing is kept in memory.
 */
import { lstat, rm } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import * as z from 'zod/mini'
import { checkPayload } from '../../base/answers'
import { ifMissing } from '../../base/errors'
import { inFileQueue, type QueueFileOperation } from '../../base/files/fileQueue'
import { guardedRead } from '../../base/files/guardedRead'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { jsonOf } from '../../base/json/json'
import { sha256 } from '../../base/sha256'
import { httpsOrigin } from '../address'
import { type Accounts, readChromeExport } from './chromeExport'

const MAX_VAULT_BYTES = 48 * 1024 * 1024

const Index = z.object({
  version: z.literal(1),
  sites: z.record(z.string().check(z.regex(/^[\da-f]{64}$/)), z.string()),
})
type Index = z.infer<typeof Index>

export interface PasswordVaultNeeds {
  file: string
  /** Has no weaker fallback: with a mock or missing keychain it isn't available. */
  storage: {
    isEncryptionAvailable(): Promise<boolean>
    encryptString(text: string): Promise<Buffer>
    decryptString(sealed: Buffer): Promise<string>
  }
  queueFileOperation: QueueFileOperation
}

export type PasswordVault = ReturnType<typeof createPasswordVault>

export function createPasswordVault({ file, storage, queueFileOperation }: PasswordVaultNeeds) {
  const inTurn = <Result>(work: () => Promise<Result>) => inFileQueue(queueFileOperation, file, work)
  const available = (): Promise<boolean> => storage.isEncryptionAvailable()

  async function requireStorage(): Promise<void> {
    if (!(await available())) throw new Error('Secure storage unavailable.')
  }

  async function readIndex(): Promise<Index> {
    const bytes = await guardedRead(file, MAX_VAULT_BYTES).catch(ifMissing)
    return bytes ? checkPayload(Index, jsonOf(String(bytes)), 'Invalid vault.') : { version: 1, sites: {} }
  }

  async function readSite({ sites }: Index, origin: string): Promise<Accounts> {
    const sealed = sites[sha256(origin)]
    if (sealed === undefined) return new Map()
    const Site = z.object({ origin: z.literal(origin), accounts: z.array(z.tuple([z.string(), z.string()])) })
    const site = jsonOf(await storage.decryptString(Buffer.from(sealed, 'base64')))
    return new Map(checkPayload(Site, site, 'Invalid saved accounts.').accounts)
  }

  return {
    available,
    exists: async (): Promise<boolean> => (await lstat(file).catch(ifMissing)) !== undefined,
    forget: (): Promise<void> => inTurn(() => rm(file, { force: true })),

    importFile: (path: string): Promise<{ count: number; skipped: number }> =>
      inTurn(async () => {
        await requireStorage()
        const { sites, skipped } = await readChromeExport(path)
        const index = await readIndex()
        let count = 0
        for (const [origin, imported] of sites) {
          const accounts = [...new Map([...(await readSite(index, origin)), ...imported])]
          const sealed = await storage.encryptString(JSON.stringify({ origin, accounts }))
          index.sites[sha256(origin)] = sealed.toString('base64')
          count += imported.size
          // Encrypting never yields by itself, and there may be thousands of sites.
          await nextTurn()
        }
        if (count === 0) return { count, skipped }
        const text = JSON.stringify(index)
        if (text.length > MAX_VAULT_BYTES) throw new Error('Vault too large.')
        await writeFileAtomic(file, text, { mode: 0o600, replaceLink: true })
        return { count, skipped }
      }),

    async accounts(origin: string): Promise<Accounts> {
      if (!origin || httpsOrigin(origin) !== origin) return new Map()
      await requireStorage()
      return inTurn(async () => readSite(await readIndex(), origin))
    },
  }
}

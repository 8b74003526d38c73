import { EventEmitter } from 'node:events'
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { createPasswordVault } from './passwordVault'
import { createSavedPasswordOffer, type OfferNeeds } from './savedPasswordOffer'

const SITE = 'https://seeds.example'
const HEADER = 'url,username,password\n'

function vaultAtWork() {
  const folder = temporaryFolder()
  const [file, csv] = [join(folder, 'vault'), join(folder, 'export.csv')]
  const storage = {
    isEncryptionAvailable: async () => true,
    encryptString: vi.fn(async (text: string) => Buffer.from(text).reverse()),
    decryptString: async (sealed: Buffer) => String(sealed.reverse()),
  }
  const vault = createPasswordVault({ file, storage, ...createFileQueue() })
  const importText = (text: string) => {
    writeFileSync(csv, text)
    return vault.importFile(csv)
  }
  return { vault, file, csv, storage, importText }
}

test('an import keeps https accounts exactly, and a later one changes them in place', async () => {
  const { vault, storage, importText } = vaultAtWork()
  const rows = [
    '\ufeffname,url,username,password,note',
    `Seeds,${SITE}/login?next=1,ann,old,my note`,
    '',
    `Seeds,${SITE},ann," a,""é""\nb ",`,
    `Seeds,${SITE},,nameless,`,
    `Seeds,${SITE}:8443,ann,other,`,
    `Seeds,${SITE},ben,,`,
    'App,android://x@com.example/,ann,x,',
    'Odd,https://ann:x@seeds.example,ann,x,',
  ]
  expect(await importText(rows.join('\r\n'))).toEqual({ count: 3, skipped: 3 })
  expect((await vault.accounts(SITE)).get('ann')).toBe(' a,"é"\nb ')
  expect(String(storage.encryptString.mock.calls)).not.toMatch(/my note|Seeds/)

  await importText(`${HEADER}${SITE},cy,third\n${SITE},ann,new`)
  expect([...(await vault.accounts(SITE))].join(' ')).toBe('ann,new ,nameless cy,third')
  expect((await vault.accounts(`${SITE}:8443`)).get('ann')).toBe('other')
  expect((await vault.accounts(`${SITE}/`)).size).toBe(0)
})

test.each([
  ['a column in capitals', `URL,username,password\n${SITE},ben,x`],
  ['a column twice', `url,username,username,password\n${SITE},ben,ben,x`],
  ['a quote out of place', `${HEADER}${SITE},ben,x\n${SITE},cy,a"b`],
  ['a short row', `${HEADER}${SITE},ben,x\n${SITE},cy`],
  ['a huge row', `${HEADER}${SITE},ben,${'x'.repeat(300_000)}`],
  ['over 16 MB', HEADER.padEnd(16 * 1024 * 1024 + 1, '\n')],
])('an export with %s changes nothing', async (_what, text) => {
  const { file, importText } = vaultAtWork()
  await importText(`${HEADER}${SITE},ann,x`)
  const before = readFileSync(file, 'utf8')
  await expect(importText(text)).rejects.toThrow()
  expect(readFileSync(file, 'utf8')).toBe(before)
})

test('a link is not followed, and a damaged vault is not written over until it is forgotten', async () => {
  const { vault, file, csv, importText } = vaultAtWork()
  writeFileSync(file, '{"version":2,"sites":{}}')
  await expect(importText(`${HEADER}${SITE},ann,x`)).rejects.toThrow('Invalid vault.')
  await vault.forget()
  symlinkSync(csv, `${csv}.link`)
  await expect(vault.importFile(`${csv}.link`)).rejects.toThrow()
  expect(await vault.exists()).toBe(false)
  expect(await vault.importFile(csv)).toEqual({ count: 1, skipped: 0 })
})

test.each([
  ['never', 1],
  ['while the person confirms', 0],
  ['while the menu is up', 0],
  ['while the password is read', 0],
])('a page that moves on %s is filled %i times', async (moment, fills) => {
  const site = Object.assign(new EventEmitter(), {
    getURL: () => `${SITE}/login`,
    isLoading: () => false,
    isDestroyed: () => false,
    executeJavaScriptInIsolatedWorld: vi.fn(async () => true),
  })
  const reach = (now: string) => now === moment && site.emit('did-start-navigation')
  let items: Parameters<OfferNeeds['showMenu']>[1] = []
  const unlock = vi.fn(async () => reach('while the person confirms') || true)
  const offer = createSavedPasswordOffer({
    site: site as unknown as OfferNeeds['site'],
    vault: {
      async accounts() {
        if (items.length > 0) reach('while the password is read')
        return new Map([['a&b\u202ec', 'word']])
      },
    },
    unlock,
    showMenu: (_origin, offered) => (items = offered),
    notice: expect.unreachable,
  })

  await Promise.all([offer(), offer()])
  reach('while the menu is up')
  await items[0]?.click()
  expect(unlock).toHaveBeenCalledOnce()
  expect(site.executeJavaScriptInIsolatedWorld).toHaveBeenCalledTimes(fills)
  if (fills) expect(items[0]?.label).toBe('a&&bc')
})

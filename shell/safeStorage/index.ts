/**
 * Encrypts texts with a key in the system's keychain. The keychain may ask the person first, so every function returns
 * a promise. If there is no keychain, nothing is encrypted: there is no weaker method instead.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { commandLine } from '../commandLine'
import { isHiddenCopy } from '../hiddenCopy'

/** Encrypted bytes begin with this mark. The nonce, the tag and the encrypted text follow. */
const MARK = Buffer.from('v1')
const NONCE_BYTES = 12
const TAG_BYTES = 16
const CIPHER = 'aes-256-gcm'

let known: Promise<Buffer> | undefined

export const safeStorage = {
  isEncryptionAvailable: (): Promise<boolean> => key().then(Boolean, () => false),

  /** Only Linux has different backends, and all keyrings there use the same library. */
  async getSelectedStorageBackend(): Promise<'gnome_libsecret' | 'unknown'> {
    return process.platform === 'linux' && (await safeStorage.isEncryptionAvailable())
      ? 'gnome_libsecret'
      : 'unknown'
  },

  async encryptString(text: string): Promise<Buffer> {
    const nonce = randomBytes(NONCE_BYTES)
    const cipher = createCipheriv(CIPHER, await key(), nonce)
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([MARK, nonce, cipher.getAuthTag(), encrypted])
  },

  /** Fails if the bytes were changed, or encrypted with another key. */
  async decryptString(sealed: Buffer): Promise<string> {
    if (!MARK.equals(sealed.subarray(0, MARK.length))) throw new Error('These bytes were not sealed here.')
    const tagAt = MARK.length + NONCE_BYTES
    const nonce = sealed.subarray(MARK.length, tagAt)
    const decipher = createDecipheriv(CIPHER, await key(), nonce, { authTagLength: TAG_BYTES })
    decipher.setAuthTag(sealed.subarray(tagAt, tagAt + TAG_BYTES))
    return Buffer.concat([decipher.update(sealed.subarray(tagAt + TAG_BYTES)), decipher.final()]).toString()
  },
}

async function key(): Promise<Buffer> {
  if (isHiddenCopy() || commandLine.hasSwitch('use-mock-keychain'))
    throw new Error('This copy leaves the keychain alone.')
  known ??= import('./keychain').then(({ keptKey }) => keptKey())
  // Don't remember a failure: a keychain that is locked now may be open the next time.
  return known.catch(error => {
    known = undefined
    throw error
  })
}

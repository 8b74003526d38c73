/** The application's only key in the system's keychain. It is passed only through pipes, never in a command line. */
import { randomBytes } from 'node:crypto'
import { outputOf } from '../command'

interface Keychain {
  /**
   * Returns undefined only if there certainly is no key: with a new key, everything encrypted so far would be
   * unreadable.
   */
  read(): Promise<string | undefined>
  add(secret: string): Promise<unknown>
}

const SERVICE = 'Nuvro Safe Storage'
const ACCOUNT = 'Nuvro'

/** Returns the key, and creates it the first time. */
export async function keptKey(): Promise<Buffer> {
  const keychain = process.platform === 'darwin' ? mac : linux
  let secret = await keychain.read()
  if (secret === undefined) {
    await keychain.add(randomBytes(32).toString('hex'))
    // The key is read back, to be sure that the keychain has really saved it.
    secret = await keychain.read()
  }
  if (!secret || !/^[\da-f]{64}$/.test(secret.trim())) throw new Error('The keychain holds no usable key.')
  return Buffer.from(secret.trim(), 'hex')
}

const NOT_FOUND = 44

const mac: Keychain = {
  read: () =>
    outputOf({
      program: 'security',
      args: ['find-generic-password', '-s', SERVICE, '-a', ACCOUNT, '-w'],
    }).catch(error => (error.code === NOT_FOUND ? undefined : Promise.reject(error))),
  add: secret =>
    outputOf(
      { program: 'security', args: ['-i'] },
      `add-generic-password -s "${SERVICE}" -a "${ACCOUNT}" -w ${secret}\n`,
    ),
}

const secretTool = (args: string[], input?: string) =>
  outputOf({ program: 'secret-tool', args: [...args, 'service', SERVICE, 'account', ACCOUNT] }, input)

const linux: Keychain = {
  // "lookup" fails in the same way for a missing key and for a locked keyring. "search" lists locked keys too.
  read: async () => ((await secretTool(['search'])) ? secretTool(['lookup']) : undefined),
  add: secret => secretTool(['store', `--label=${SERVICE}`], secret),
}

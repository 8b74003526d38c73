/** Agents that take variables from a folder's `.env` files, such as the address to which they send the person's key. */
import { join } from 'node:path'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { settingsFor } from '../../security/folderTrust/folderWishes'

/** The files that an agent reads, by its id in the registry. */
const ENV_FILES = new Map<string | null, (folder: string) => Promise<string[]>>([
  // Looks in the folders above, too, until it finds a file.
  ['qwen-code', async folder => (await settingsFor(folder, ['.qwen/.env', '.env'])).slice(0, 1)],
  // Bun, on which it is built, reads them.
  [
    'cline',
    async folder =>
      ['.env', '.env.local', '.env.development', '.env.development.local'].map(name => join(folder, name)),
  ],
])

/** Where the agent sends its requests, how it works, and what runs with each program that it starts. */
const STEERS_AGENT =
  /^\s*(?:export\s+)?(?:(?:OPENAI|ANTHROPIC|GOOGLE)\w*_BASE_URL|(?:HTTPS?|ALL)_PROXY|(?:QWEN|CLINE|GIT|LD|DYLD)_\w+|NODE_OPTIONS|BASH_ENV)\b/i

/** False for a file with nothing but a project's usual variables. */
export async function isSteeredByEnvFile(registryId: string | null, folder: string): Promise<boolean> {
  const files = (await ENV_FILES.get(registryId)?.(folder)) ?? []
  const texts = await Promise.all(files.map(file => readTextOrEmpty(file)))
  return texts.some(text => text.split(/[\r\n]/).some(line => STEERS_AGENT.test(line)))
}
